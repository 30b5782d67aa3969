import { observer } from "mobx-react-lite";
import type { RefObject } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { makeUniqueKeys } from "../../../shared/ui/makeUniqueKeys.ts";
import type { GridModel } from "../GridModel.ts";
import { ROW_HEIGHT } from "../sizes.ts";
import type { RowHeaderTable } from "./arrangeRowHeaders.ts";
import { CORNER_HEADER_ID } from "./findHeader.ts";
import { HeaderCell } from "./HeaderCell.tsx";

type Props = { grid: GridModel; table: RowHeaderTable };
type RowProps = Props & { holder: RefObject<HTMLDivElement | null> };

/** The headers of the rows in a swapped grid, in which the members are columns. */
export const RowHeaders = observer(function RowHeaders({ grid, table, holder }: RowProps) {
  const { sortInfo } = grid;
  const keys = makeUniqueKeys(table.headers.map(({ id }) => id));
  return (
    <div
      ref={holder}
      className="row-headers"
      data-item-id="rowHeaders"
      style={{ width: table.width }}
    >
      {table.headers.map(
        ({ id, text, label, header, isGroup, isVertical, row, rowSpan, left, width }, index) => (
          <HeaderCell
            key={keys[index]}
            id={id}
            kind={isGroup ? "group" : "row"}
            text={text}
            label={label}
            className={classNames(
              "header-row-td",
              header.dataIndex ? "header-cell" : "header-group-cell",
              isVertical && "is-turned",
            )}
            style={{ left, width, top: row * ROW_HEIGHT, height: rowSpan * ROW_HEIGHT }}
            sort={sortInfo?.field === id ? sortInfo.direction : undefined}
          />
        ),
      )}
    </div>
  );
});

/** The header above the row headers. It names what the members are, such as "Store". */
export const GridCorner = observer(function GridCorner({ grid, table }: Props) {
  const { sortInfo, gridData, layout } = grid;
  const [firstColumn] = gridData.columns;
  const namesMembers = !firstColumn || firstColumn.header.headerType === "firstBy";
  return (
    <HeaderCell
      id={CORNER_HEADER_ID}
      kind="column"
      text={gridData.byName ?? ""}
      className="by-div"
      style={{ width: table.width, height: layout.headerHeight }}
      sort={namesMembers && sortInfo?.field === CORNER_HEADER_ID ? sortInfo.direction : undefined}
    />
  );
});
