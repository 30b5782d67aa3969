import { observer } from "mobx-react-lite";
import { type CSSProperties, useId, useLayoutEffect, useRef, useState } from "react";
import { GridCursor } from "../../shared/grid-cells/GridCursor.ts";
import { classNames } from "../../shared/ui/classNames.ts";
import { getTextScale } from "../../shared/ui/textScale.ts";
import { ColumnHeaders } from "./columns/ColumnHeaders.tsx";
import { GridCorner, RowHeaders } from "./columns/RowHeaders.tsx";
import { GridGestures } from "./GridGestures.ts";
import { GridKeys } from "./GridKeys.ts";
import type { GridModel } from "./GridModel.ts";
import { GridPanes } from "./GridPanes.ts";
import { ROW_HEIGHT, SIZE_PROPERTIES } from "./sizes.ts";
import "../../shared/grid-cells/cells.css";
import "./cells/highlights.css";
import "./cells/member-rows.css";
import "./cells/signs.css";
import "./grid.css";

type Props = { grid: GridModel };
type PartProps = Props & { panes: GridPanes };

/** Shows a grid. `GridPanes` draws its cells, without React. */
export const GridView = observer(function GridView({ grid }: Props) {
  const id = useId();
  // All sizes in a grid are fixed in pixels, so it is enlarged as a whole for users with larger text.
  const [zoom] = useState(getTextScale);
  const [panes] = useState(() => new GridPanes(grid, id));
  const [gestures] = useState(() => new GridGestures(grid, panes));
  const [keys] = useState(() => new GridKeys(grid, panes));
  const [cursor] = useState(() => new GridCursor(keys, panes.cells));
  const scroller = useRef<HTMLDivElement>(null);
  const { layout, containerSize, supportsRowExpansion } = grid;
  const { headerHeight, leadWidth, stuckWidth, rowHeaders, main } = layout;
  const tables = panes.createTables();
  useLayoutEffect(() => (scroller.current ? panes.attach(scroller.current) : undefined), [panes]);
  useLayoutEffect(() => (scroller.current ? cursor.attach(scroller.current) : undefined), [cursor]);
  useLayoutEffect(() => {
    keys.moveCursorToFocusedMember(cursor);
    panes.show(tables);
  });

  const measures: CSSProperties & Record<`--${string}`, string> = {
    ...SIZE_PROPERTIES,
    zoom,
    "--header-height": `${headerHeight}px`,
    "--lead-width": `${leadWidth}px`,
    "--stuck-width": `${stuckWidth}px`,
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the role depends on the grid.
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: for the same reason.
    <div
      ref={scroller}
      className={classNames(
        "grid-container",
        rowHeaders && "swapped",
        grid.isScattergram && "scattergram-grid",
        grid.selection.isMultiple && "has-selections",
      )}
      style={measures}
      role={supportsRowExpansion ? "treegrid" : "grid"}
      aria-label={grid.title}
      aria-multiselectable={grid.selection.isMultiple}
      aria-rowcount={tables.main.rowsBefore + tables.main.rows.length}
      aria-colcount={tables.main.columnsBefore + main.columns.length}
      tabIndex={0}
      onKeyDown={cursor.onKeyDown}
      onClick={gestures.handleClick}
      onPointerDown={gestures.handlePointerDown}
      onPointerMove={gestures.longPress.handlePointerMove}
      onPointerUp={gestures.longPress.handlePointerUp}
      onPointerCancel={gestures.longPress.reset}
      onContextMenu={gestures.handleContextMenu}
    >
      <div ref={panes.widthOffsetElement} className="grid-width-offset" />
      {containerSize.width > 0 && (
        <div className="grid-inner" style={{ width: leadWidth + main.width }}>
          {/* biome-ignore lint/a11y/useSemanticElements: the parts of a real table can't be sticky. */}
          {/* biome-ignore lint/a11y/useFocusableInteractive: only the grid as a whole gets the focus. */}
          <div className="grid-header" role="row" ref={panes.header}>
            <HeaderLead grid={grid} panes={panes} />
            <ColumnHeaders grid={grid} band={main} columnsBefore={tables.main.columnsBefore} />
          </div>
          {!rowHeaders && layout.rows.pinned.length > 0 && <PinnedRows grid={grid} panes={panes} />}
          <div className="regular-grid" style={{ height: layout.rows.main.length * ROW_HEIGHT }}>
            <RowLead grid={grid} panes={panes} />
            {/* biome-ignore lint/a11y/useSemanticElements: as above. */}
            <div
              className="regular-grid-main grid-pane"
              role="rowgroup"
              ref={panes.elements.main}
            />
          </div>
        </div>
      )}
    </div>
  );
});

/** The part of the header that stays at the left edge. */
const HeaderLead = observer(function HeaderLead({ grid, panes }: PartProps) {
  const { locked, rowHeaders, pinnedColumns, pinnedExtent } = grid.layout;
  if (locked) {
    return (
      <div className="grid-lead locked-column">
        <ColumnHeaders grid={grid} band={locked} columnsBefore={0} />
      </div>
    );
  }
  if (!rowHeaders) return null;
  return (
    <div className="grid-lead">
      <GridCorner grid={grid} table={rowHeaders} />
      {pinnedColumns && (
        <div
          className="pinned-members pinned-columns"
          ref={panes.pinnedBandPartner}
          style={{ width: pinnedExtent }}
          onScroll={panes.syncPinnedBands}
        >
          <ColumnHeaders grid={grid} band={pinnedColumns} columnsBefore={1} />
        </div>
      )}
    </div>
  );
});

/** The part of the rows that stays at the left edge. */
const RowLead = observer(function RowLead({ grid, panes }: PartProps) {
  const { locked, rowHeaders, pinnedColumns, pinnedExtent } = grid.layout;
  if (locked) {
    return (
      // `GridPanes` adds cells to this element without React. The key prevents React from reusing the
      // element, with these cells, for something else.
      <div
        key="locked"
        className="grid-lead regular-grid-locked locked grid-pane"
        ref={panes.elements.locked}
      />
    );
  }
  if (!rowHeaders) return null;
  return (
    <div className="grid-lead">
      <RowHeaders grid={grid} table={rowHeaders} holder={panes.rowHeaders} />
      {pinnedColumns && (
        <div
          className="pinned-members pinned-columns"
          ref={panes.pinnedBand}
          style={{ width: pinnedExtent }}
          onScroll={panes.syncPinnedBands}
        >
          <div
            className="pinned-grid-main grid-pane"
            ref={panes.elements.pinned}
            style={{ width: pinnedColumns.width }}
          />
        </div>
      )}
    </div>
  );
});

/** The rows that always stay in view. If there are too many, they scroll separately. */
const PinnedRows = observer(function PinnedRows({ grid, panes }: PartProps) {
  const { locked, rows, pinnedExtent } = grid.layout;
  const height = rows.pinned.length * ROW_HEIGHT;
  const overflow = height > pinnedExtent ? "scrolls" : undefined;
  return (
    <div className="pinned-members pinned-rows" style={{ height: pinnedExtent }}>
      {locked && (
        <div
          className={classNames("pinned-part grid-lead pinned-grid-locked locked", overflow)}
          ref={panes.pinnedBandPartner}
          onScroll={panes.syncPinnedBands}
        >
          <div className="grid-pane" ref={panes.elements.pinnedLocked} style={{ height }} />
        </div>
      )}
      <div
        className={classNames("pinned-part pinned-grid-main", overflow)}
        ref={panes.pinnedBand}
        onScroll={panes.syncPinnedBands}
      >
        {/* biome-ignore lint/a11y/useSemanticElements: the parts of a real table can't be sticky. */}
        <div className="grid-pane" role="rowgroup" ref={panes.elements.pinned} style={{ height }} />
      </div>
    </div>
  );
});
