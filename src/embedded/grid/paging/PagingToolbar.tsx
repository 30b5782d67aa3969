import { observer } from "mobx-react-lite";
import { type KeyboardEvent, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { toHalfWidthCharacters } from "../../../shared/core/numbers.ts";
import { useRestoreLostFocus } from "../../../shared/ui/useRestoreLostFocus.ts";
import { IconButton } from "../../controls/IconButton.tsx";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import type { GridWidget } from "../GridWidget.ts";
import { widgetTypeOf } from "../state/readGridState.ts";
import { formatCount } from "./formatCount.ts";
import { GridPages } from "./GridPages.ts";
import "./paging-toolbar.css";

type Props = {
  grid: GridWidget;
  /** Called when the user goes to another page. The grid must then scroll to its top. */
  onPageChange: () => void;
};

export const PagingToolbar = observer(function PagingToolbar(props: Props) {
  const { grid } = props;
  const [gridPages] = useState(() => new GridPages(grid));
  const isShown =
    grid.hasPages && gridPages.getPageCount() > 1 && grid.state.viewFlags.showGridToolbar;
  if (!isShown || widgetTypeOf(grid.host.widgetRecord) === "trend") return null;
  return <Pages gridPages={gridPages} {...props} />;
});

const Pages = observer(function Pages({
  gridPages,
  onPageChange,
}: Props & { gridPages: GridPages }) {
  const texts = useEmbeddedTexts();
  // The "next" button is disabled on the last page. If the user has just clicked it there, the focus stays in
  // the toolbar.
  const panel = useRef<HTMLDivElement>(null);
  useRestoreLostFocus(panel);
  const { isPageLoading } = gridPages;
  const pages = gridPages.getPageCount();
  const page = gridPages.getCurrentPage();
  const first = gridPages.getPageSize() * page + 1;
  const count = gridPages.getRowCount();
  const last = Math.min(first + gridPages.getPageSize() - 1, count);
  const draw = (src: string, label: string, target: number, disabled: boolean) => (
    <IconButton src={src} label={label} disabled={disabled} onPress={() => turnTo(target)} />
  );
  /** What the user has typed into the field for the page number. Undefined if they are not typing. */
  const [typed, setTyped] = useState<string>();
  const turnTo = (target: number) => {
    setTyped(undefined);
    if (gridPages.goToPage(target)) onPageChange();
  };
  return (
    <div ref={panel} className="paging-panel">
      {/* Screen readers announce the row numbers when the rows have loaded, not before. */}
      <span className="paging-rows" aria-live={isPageLoading ? "off" : "polite"} aria-atomic>
        <b>{formatCount(first)}</b> {texts.PAGING_TO}{" "}
        <b>{isPageLoading ? "?" : formatCount(last)}</b> {texts.PAGING_OF}{" "}
        <b>{formatCount(count)}</b>
      </span>
      {draw("first.svg", texts.FIRST_PAGE, 0, page === 0)}
      {draw("previous.svg", texts.PREVIOUS_PAGE, page - 1, page === 0)}
      <span>
        {texts.PAGING_PAGE}{" "}
        <PageField
          page={page + 1}
          typed={typed}
          onType={setTyped}
          onEnter={(pageNumber) => turnTo(pageNumber - 1)}
        />{" "}
        {texts.PAGING_OF} <b>{formatCount(pages)}</b>
      </span>
      {draw("next.svg", texts.NEXT_PAGE, page + 1, page === pages - 1)}
      {draw("last.svg", texts.LAST_PAGE, pages - 1, page === pages - 1)}
    </div>
  );
});

type FieldProps = {
  page: number;
  typed: string | undefined;
  onType: (text?: string) => void;
  onEnter: (page: number) => void;
};

/**
 * An input field for the page number. It accepts only digits. Enter opens the page, and Escape restores the
 * number of the current page.
 */
function PageField({ page, typed, onType, onEnter }: FieldProps) {
  const texts = useEmbeddedTexts();
  const text = typed ?? String(page);
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    const isGivenUp = event.key === "Escape" && typed !== undefined;
    if (event.key !== "Enter" && !isGivenUp) return;
    // Otherwise, Enter could also submit a form around the grid, and Escape could close a dialog.
    event.preventDefault();
    flushSync(() => (isGivenUp ? onType() : onEnter(Number(toHalfWidthCharacters(text)))));
    // Select the number, so that typing replaces it.
    event.currentTarget.select();
  };
  return (
    <input
      value={text}
      inputMode="numeric"
      aria-label={texts.PAGING_PAGE}
      // Select the number when the user clicks it, so that typing replaces it.
      onClick={({ currentTarget }) => typed === undefined && currentTarget.select()}
      onInput={({ currentTarget }) => onType(currentTarget.value.replace(/\P{Nd}/gu, ""))}
      onKeyDown={onKeyDown}
      // When the user leaves the field, it shows the current page again. But if they only switch to another
      // window, they can continue to type later.
      onBlur={() => document.hasFocus() && onType()}
    />
  );
}
