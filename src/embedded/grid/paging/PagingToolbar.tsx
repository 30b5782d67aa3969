import { observer } from "mobx-react-lite";
import { type KeyboardEvent, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { narrow } from "../../../shared/core/numbers.ts";
import { useHeldFocus } from "../../../shared/ui/useHeldFocus.ts";
import { IconButton } from "../../controls/IconButton.tsx";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import type { GridWidget } from "../GridWidget.ts";
import { typeOf } from "../state/readGridState.ts";
import { formatCount } from "./formatCount.ts";
import { GridPaginationProxy } from "./GridPaginationProxy.ts";
import "./paging-toolbar.css";

type Props = {
  grid: GridWidget;
  /** Another page begins at its top. */
  onTurn: () => void;
};

/** Which rows are on show, and the way to the other pages. */
export const PagingToolbar = observer(function PagingToolbar(props: Props) {
  const { grid } = props;
  const [proxy] = useState(() => new GridPaginationProxy(grid));
  const isShown = grid.hasPages && proxy.getTotalPages() > 1 && grid.state.gridView.showGridToolbar;
  if (!isShown || typeOf(grid.host.widgetRecord) === "trend") return null;
  return <Pages proxy={proxy} {...props} />;
});

const Pages = observer(function Pages({ proxy, onTurn }: Props & { proxy: GridPaginationProxy }) {
  const texts = useEmbeddedTexts();
  // The button that leads to the last page can't be pressed there.
  const panel = useRef<HTMLDivElement>(null);
  useHeldFocus(panel);
  const { isLoading } = proxy;
  const pages = proxy.getTotalPages();
  const page = proxy.getCurrentPage();
  const first = proxy.getPageSize() * page + 1;
  const count = proxy.getMasterRowCount();
  const last = Math.min(first + proxy.getPageSize() - 1, count);
  const draw = (src: string, label: string, target: number, disabled: boolean) => (
    <IconButton src={src} label={label} disabled={disabled} onPress={() => turnTo(target)} />
  );
  /** In place of the number of the page. */
  const [typed, setTyped] = useState<string>();
  const turnTo = (target: number) => {
    setTyped(undefined);
    if (proxy.goToPage(target)) onTurn();
  };
  return (
    <div ref={panel} className="paging-panel">
      {/* Screen readers hear of the rows that have come, not of those that are on their way. */}
      <span className="paging-rows" aria-live={isLoading ? "off" : "polite"} aria-atomic>
        <b>{formatCount(first)}</b> {texts.PAGING_TO} <b>{isLoading ? "?" : formatCount(last)}</b>{" "}
        {texts.PAGING_OF} <b>{formatCount(count)}</b>
      </span>
      {draw("first.svg", texts.FIRST_PAGE, 0, page === 0)}
      {draw("previous.svg", texts.PREVIOUS_PAGE, page - 1, page === 0)}
      <span>
        {texts.PAGING_PAGE}{" "}
        <PageField
          page={page + 1}
          typed={typed}
          onType={setTyped}
          onEnter={(wanted) => turnTo(wanted - 1)}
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
  /** In its place. */
  typed: string | undefined;
  onType: (text?: string) => void;
  onEnter: (page: number) => void;
};

/** Takes digits alone, and goes to the page with Enter. Escape gives up what was typed. */
function PageField({ page, typed, onType, onEnter }: FieldProps) {
  const texts = useEmbeddedTexts();
  const text = typed ?? String(page);
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    const isGivenUp = event.key === "Escape" && typed !== undefined;
    if (event.key !== "Enter" && !isGivenUp) return;
    // They would also send a form around the view, or close a window.
    event.preventDefault();
    flushSync(() => (isGivenUp ? onType() : onEnter(Number(narrow(text)))));
    // The next number is typed in place of this one.
    event.currentTarget.select();
  };
  return (
    <input
      value={text}
      inputMode="numeric"
      aria-label={texts.PAGING_PAGE}
      // Whoever clicks here wants another page, not one more digit.
      onClick={({ currentTarget }) => typed === undefined && currentTarget.select()}
      onInput={({ currentTarget }) => onType(currentTarget.value.replace(/\P{Nd}/gu, ""))}
      onKeyDown={onKeyDown}
      // Who leaves it sees which page is on show. Who looks into another window goes on typing.
      onBlur={() => document.hasFocus() && onType()}
    />
  );
}
