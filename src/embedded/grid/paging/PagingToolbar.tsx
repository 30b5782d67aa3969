import { observer } from "mobx-react-lite";
import { type KeyboardEvent, useState } from "react";
import { IconButton } from "../../controls/IconButton.tsx";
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
export const PagingToolbar = observer(function PagingToolbar({ grid, onTurn }: Props) {
  const [proxy] = useState(() => new GridPaginationProxy(grid));
  const pages = proxy.getTotalPages();
  const isShown = grid.hasPages && pages > 1 && grid.state.gridView.showGridToolbar;
  if (!isShown || typeOf(grid.host.widgetRecord) === "trend") return null;
  const page = proxy.getCurrentPage();
  const first = proxy.getPageSize() * page + 1;
  const count = proxy.getMasterRowCount();
  const last = Math.min(first + proxy.getPageSize() - 1, count);
  const draw = (src: string, label: string, target: number, disabled: boolean) => (
    <IconButton src={src} label={label} disabled={disabled} onPress={() => turnTo(target)} />
  );
  const turnTo = (target: number) => {
    if (proxy.goToPage(target)) onTurn();
  };
  return (
    <div className="paging-panel">
      <span className="paging-rows">
        <b>{formatCount(first)}</b> to <b>{proxy.isLoading ? "?" : formatCount(last)}</b> of{" "}
        <b>{formatCount(count)}</b>
      </span>
      {draw("first.svg", "First Page", 0, page === 0)}
      {draw("previous.svg", "Previous Page", page - 1, page === 0)}
      <span>
        Page <PageField key={page} page={page + 1} onEnter={(wanted) => turnTo(wanted - 1)} /> of{" "}
        <b>{formatCount(pages)}</b>
      </span>
      {draw("next.svg", "Next Page", page + 1, page === pages - 1)}
      {draw("last.svg", "Last Page", pages - 1, page === pages - 1)}
    </div>
  );
});

type FieldProps = { page: number; onEnter: (page: number) => void };

/** Takes digits alone, and goes to the page with Enter. */
function PageField({ page, onEnter }: FieldProps) {
  const [text, setText] = useState(String(page));
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Enter") return;
    onEnter(text === "" ? Number.NaN : Number(text));
    // What it leads to begins anew with its own number. Without such a page, this one is still on show.
    setText(String(page));
  };
  return (
    <input
      value={text}
      inputMode="numeric"
      aria-label="Page"
      onChange={({ target }) => setText(target.value.replace(/\D/g, ""))}
      onKeyDown={onKeyDown}
    />
  );
}
