import { observer } from "mobx-react-lite";
import { type CSSProperties, memo, useEffect, useRef, useState } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { makeUniqueKeys } from "../../../shared/ui/makeUniqueKeys.ts";
import { runWhenIdle } from "../../../shared/ui/runWhenIdle.ts";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import type { EmbeddedTexts } from "../../text/embeddedTexts.ts";
import { type ColumnDef, isTotalsHeader } from "../columns/ColumnDef.ts";
import { type ColumnSection, type PlacedHeader, SIDES } from "../columns/GridColumns.ts";
import type { GridWidget } from "../GridWidget.ts";
import { menuButtonClassFor } from "../menus/menuItems.ts";
import { HeaderGestures } from "./HeaderGestures.ts";
import "./grid-header.css";

/** An icon that the host page provides. */
const FILTER_ICON = "./resources/images/sprite.svg#filters_filled_in_icon";

type Props = { grid: GridWidget; heights: readonly number[] };

export const GridHeader = observer(function GridHeader({ grid, heights }: Props) {
  const [gestures] = useState(() => new HeaderGestures(grid));
  const row = useRef<HTMLDivElement>(null);
  // Draw the menu buttons and edges after the first paint, because a mouse user only sees them on hover. On
  // touch screens, the buttons are always visible.
  const [hasControls, setHasControls] = useState(() => matchMedia("(any-pointer: coarse)").matches);
  useEffect(() => runWhenIdle(() => setHasControls(true)), []);
  useEffect(() => {
    // The listener must exist before the touch starts. Otherwise, Safari ignores its `preventDefault`.
    row.current?.addEventListener("touchmove", gestures.preventScroll, { passive: false });
    return gestures.cancelDrag;
  }, [gestures]);
  const { sections } = grid.columns;
  const { sort } = grid;
  const style: CSSProperties & Record<`--${string}`, string> = {
    height: sum(heights) + 1,
    "--left-width": `${sections.left.width}px`,
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a `tr` can't contain the sticky parts.
    // biome-ignore lint/a11y/useFocusableInteractive: the focus is on the whole grid.
    <div
      ref={row}
      className="widgetgrid-header"
      role="row"
      style={style}
      onPointerMove={gestures.handlePointerMove}
      onPointerUp={gestures.handlePointerUp}
      onPointerCancel={gestures.handlePointerCancel}
      onContextMenu={(event) => gestures.preventScroll(event.nativeEvent)}
      // If the mouse button is released outside of the window, there is no `pointerup`.
      onLostPointerCapture={gestures.handlePointerUp}
    >
      {SIDES.map((side) => (
        <div
          key={side}
          className={`widgetgrid-part is-${side}`}
          style={{ width: sections[side].width }}
        >
          <Headers
            section={sections[side]}
            heights={heights}
            grid={grid}
            gestures={gestures}
            hasControls={hasControls}
            sortedBy={sort?.colId}
            isUp={sort?.direction === "asc"}
          />
        </div>
      ))}
    </div>
  );
});

type HeadersProps = Props & {
  section: ColumnSection;
  gestures: HeaderGestures;
  hasControls: boolean;
  sortedBy: string | undefined;
  isUp: boolean;
};

const Headers = memo(function Headers(props: HeadersProps) {
  const { section, heights, sortedBy, isUp: isAscending, ...others } = props;
  const keys = makeUniqueKeys(section.headers.map(({ def }) => def.colId));
  return section.headers.map((header, index) => {
    const { level, def } = header;
    const top = sum(heights.slice(0, level));
    const height = def.children ? (heights[level] ?? 0) : sum(heights) - top;
    // If the user sorts by row headers, the columns change their order, and not the rows. So the header gets
    // no arrow.
    const isSorted = def.colId === sortedBy && def.kind !== "rowHeader";
    const sorting = isSorted ? (isAscending ? "ascending" : "descending") : undefined;
    return (
      <Header
        key={keys[index]}
        header={header}
        top={top}
        height={height}
        sorting={sorting}
        {...others}
      />
    );
  });
});

type HeaderProps = {
  header: PlacedHeader;
  top: number;
  height: number;
  sorting: "ascending" | "descending" | undefined;
  grid: GridWidget;
  gestures: HeaderGestures;
  hasControls: boolean;
};

function Header({ header, top, height, sorting, grid, gestures, hasControls }: HeaderProps) {
  const { def, position, left, width, level, startsGroup } = header;
  const { colId, headerName, children } = def;
  const { tooltip, color, hasFilter } = def.header;
  const texts = useEmbeddedTexts();
  const menuClass = menuClassOf(def);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the element has one of two roles.
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: for the same reason.
    // biome-ignore lint/a11y/useKeyWithClickEvents: the grid handles the keys.
    <div
      // Only the headers of single columns have the role `columnheader`. Screen readers announce the names of
      // groups as a part of them.
      role={children ? "gridcell" : "columnheader"}
      aria-colindex={children ? undefined : position + 1}
      aria-label={headerLabelFor(header, texts)}
      aria-sort={sorting}
      title={tooltip || headerName}
      data-header-id={colId}
      data-level={children ? level : "last"}
      className={classNames(
        "widgetgrid-header-cell",
        `align-${def.align}`,
        children && "is-group",
        startsGroup && "starts-group",
        sorting && "is-sorted",
        def.sortable && "is-sortable",
        menuClass && "has-menu",
      )}
      style={{ left, width, top, height }}
      onPointerDown={(event) =>
        gestures.handlePointerDown(def, left, event.currentTarget, event.nativeEvent)
      }
      onClick={(event) => gestures.isHeaderClick(event) && grid.toggleSort(def)}
    >
      <span className="customHeaderLabel" style={{ color }}>
        {headerName}
        {sorting && <span className="sort-mark">{sorting === "ascending" ? "▲" : "▼"}</span>}
        {hasFilter && (
          <svg className="date-filter-icon" aria-hidden="true">
            <use href={FILTER_ICON} />
          </svg>
        )}
      </span>
      {hasControls && menuClass && (
        <button
          type="button"
          // Users reach the button of a group with Tab, because the arrow keys only lead to the headers of
          // single columns.
          tabIndex={children ? 0 : -1}
          className={menuClass}
          aria-label={headerName}
          aria-haspopup="menu"
          onClick={(event) => {
            event.stopPropagation();
            grid.menu.openForColumn(def, event.currentTarget);
          }}
        />
      )}
      {hasControls && !children && <span className="resize-handle" />}
    </div>
  );
}

/**
 * The column with the row headers may have no name. Screen readers then call it "Measures", because these are
 * its content.
 */
function headerLabelFor({ def, label }: PlacedHeader, texts: EmbeddedTexts): string {
  return label || (def.kind === "rowHeader" ? texts.MEASURES : "");
}

/**
 * Returns the CSS class of the menu button, or undefined if the menu would be empty. Menus of columns and
 * totals always have some items, even if the server sends none.
 */
function menuClassOf({ kind, children, header, menuItems = header.menuItems }: ColumnDef) {
  const alwaysHasMenu = (kind !== "rowHeader" && !children) || isTotalsHeader(header);
  return alwaysHasMenu ? "group-menu-icon" : menuButtonClassFor(menuItems);
}

export function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}
