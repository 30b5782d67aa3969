import { observer } from "mobx-react-lite";
import {
  type CSSProperties,
  type KeyboardEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { useUnloadWarning } from "../../../shared/ui/useUnloadWarning.ts";
import { Button } from "../../controls/Button.tsx";
import { isViewMode } from "../../host/page.ts";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { BarcodePopup } from "../cells/BarcodePopup.tsx";
import { type ColumnSection, SIDES } from "../columns/GridColumns.ts";
import { NumericCellEditor } from "../entering/NumericCellEditor.tsx";
import type { GridWidget } from "../GridWidget.ts";
import { PagingToolbar } from "../paging/PagingToolbar.tsx";
import { GridDrawing } from "./GridDrawing.ts";
import { GridHeader, sum } from "./GridHeader.tsx";
import { ROW_HEIGHT } from "./GridPanes.ts";
import { useHeaderHeights } from "./useHeaderHeights.ts";
import "../../../shared/grid-cells/cells.css";
import "./grid-body.css";
import "../cells/widget-cell.css";

type Props = { grid: GridWidget };

/** The headers, rows and totals of a grid, and the toolbar for its pages. */
export const GridBody = observer(function GridBody({ grid }: Props) {
  const texts = useEmbeddedTexts();
  const id = useId();
  const scroller = useRef<HTMLDivElement>(null);
  const [drawing] = useState(() => new GridDrawing(grid, id));
  // The host page doesn't report when the user switches between viewing and editing the dashboard. So check
  // this whenever the pointer or the focus enters the grid.
  const [isViewed, setViewed] = useState(isViewMode);
  const updateViewMode = () => setViewed(isViewMode());
  const { panes, hover, fieldPosition, cursor, gestures } = drawing;
  const { heights, areOutdated } = useHeaderHeights(grid, scroller);
  const { columns, rows, selection, scrollTargetIndex, state, figureEntry } = grid;
  const { selectedLine: selected } = selection;
  const { draftCell } = figureEntry;
  const { sections } = columns;
  const headerHeight = sum(heights) + 1;
  const totals = grid.listTotals();

  useLayoutEffect(
    () => (scroller.current ? drawing.attach(scroller.current) : undefined),
    [drawing],
  );
  useUnloadWarning(() => {
    figureEntry.finishFigure();
    return figureEntry.draftCell !== undefined || grid.sentFigures.hasPendingFigures;
  });
  useLayoutEffect(() => {
    // Wait until the headers have their final heights. Otherwise, all cells would be drawn twice.
    if (!areOutdated()) panes.show({ totals, headerHeight, selected });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: cells move when these change.
  useLayoutEffect(
    () => fieldPosition.keepInView(),
    [fieldPosition, draftCell, rows.lines, sections, heights],
  );
  useLayoutEffect(() => {
    if (scrollTargetIndex === undefined || areOutdated()) return;
    const index = rows.lines.findIndex((line) => !line.parent && line.index === scrollTargetIndex);
    // Don't scroll away from the cell in which the user is typing a figure.
    if (!grid.figureEntry.draft) panes.cells.reveal(index);
    grid.clearScrollTarget();
  }, [grid, panes, rows.lines, scrollTargetIndex, areOutdated]);

  const goToTop = () => {
    scroller.current?.scrollTo({ top: 0 });
    cursor.goToFirstRow();
  };
  const { shownBarcode } = gestures;
  const width = sum(SIDES.map((side) => sections[side].width));
  const isAtTop = state.viewFlags.displayTotalsAtTop;
  const totalsHeight = totals.length * ROW_HEIGHT;
  const totalsPanes = totals.length > 0 && (
    <div
      className={`widgetgrid-totals ${isAtTop ? "is-at-top" : ""}`}
      style={{ height: totalsHeight, ...(isAtTop && { top: headerHeight }) }}
    >
      <Panes grid={grid} part="totals" />
    </div>
  );
  const rowsStyle = {
    height: rows.lines.length * ROW_HEIGHT,
    "--height-above": `${headerHeight + (isAtTop ? totalsHeight : 0)}px`,
  } as CSSProperties;
  return (
    <div className="widgetgrid">
      <div
        ref={scroller}
        className={classNames("widgetgrid-scroller", isViewed && "is-viewed")}
        role="treegrid"
        aria-label={String(grid.host.widgetRecord.get("title") ?? "")}
        aria-rowcount={1 + rows.lines.length + totals.length}
        tabIndex={0}
        onFocus={updateViewMode}
        onKeyDown={(event) => isGroupMenuKey(event) || cursor.onKeyDown(event)}
        onClick={({ nativeEvent }) => gestures.handleClick(nativeEvent)}
        onDoubleClick={({ nativeEvent }) => gestures.handleDoubleClick(nativeEvent)}
        // Wait for the next frame, in which the cells that have scrolled into view are drawn.
        onScroll={() => draftCell && requestAnimationFrame(fieldPosition.moveFieldAfterScroll)}
        onPointerOver={(event) => {
          updateViewMode();
          hover.highlightRow(event);
        }}
        onPointerDown={(event) => {
          hover.showChartValue(event);
          gestures.handlePointerDown(event);
        }}
        onPointerMove={hover.showChartValue}
        onPointerLeave={hover.clear}
      >
        <div className="widgetgrid-inner" style={{ minWidth: width }}>
          <GridHeader grid={grid} heights={heights} />
          {isAtTop && totalsPanes}
          <div className="widgetgrid-rows" style={rowsStyle}>
            <Panes grid={grid} part="rows" />
          </div>
          {!isAtTop && totalsPanes}
        </div>
      </div>
      {draftCell && (
        <NumericCellEditor
          figureEntry={figureEntry}
          cell={draftCell}
          fieldPosition={fieldPosition}
        />
      )}
      {shownBarcode && <BarcodePopup value={shownBarcode} onClose={gestures.closeBarcode} />}
      {rows.hasFailedRows && (
        <div className="widgetgrid-failure" role="alert">
          {texts.UNEXPECTED_UNKNOWN_ERROR}
          <Button ui="white" text={texts.IDS_BTN_REFRESH_R} handler={rows.retryFailedBlocks} />
        </div>
      )}
      <PagingToolbar grid={grid} onPageChange={goToTop} />
    </div>
  );
});

/**
 * Whether the key was pressed on the menu button of a column group. These buttons can have the focus, so the
 * grid must leave the keys to them.
 */
function isGroupMenuKey({ key, target }: KeyboardEvent): boolean {
  return key !== "Tab" && target instanceof Element && target.matches(".is-group > button");
}

/** Empty elements for the cells. `GridPanes` draws the cells there without React, which would be too slow. */
const Panes = observer(function Panes({ grid, part }: Props & { part: "rows" | "totals" }) {
  const { sections } = grid.columns;
  const hasSpans = part === "rows" && grid.state.viewFlags.renderHeaders;
  const styleOf = ({ width }: ColumnSection) =>
    ({ width, "--columns-width": `${width}px` }) as CSSProperties;
  return SIDES.map((side) => (
    <div key={side} className={`widgetgrid-part is-${side}`} style={styleOf(sections[side])}>
      <div
        className="grid-pane"
        role={side === "middle" ? "rowgroup" : undefined}
        data-pane={`${side}-${part}`}
      />
      {side === "left" && hasSpans && <div className="widgetgrid-spans" />}
    </div>
  ));
});
