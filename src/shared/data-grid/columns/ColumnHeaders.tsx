import { observer } from "mobx-react-lite";
import type { GridModel } from "../GridModel.ts";
import type { ColumnBand } from "./arrangeColumns.ts";
import { HeaderCell } from "./HeaderCell.tsx";

type Props = { grid: GridModel; band: ColumnBand };

/** The captions of columns that scroll together, below those of their groups. */
export const ColumnHeaders = observer(function ColumnHeaders({ grid, band }: Props) {
  const { sortInfo, layout } = grid;
  const { groupHeight, headerHeight } = layout;
  return (
    <div className="column-headers" style={{ width: band.width }}>
      {band.groups.map(({ id, text, left, width }) => (
        <HeaderCell
          key={id}
          id={id}
          of="column"
          text={text}
          className="header-group-content"
          style={{ left, width, height: groupHeight }}
        />
      ))}
      {band.columns.map(({ id, dataIndex, text, className, left, width, group }) => {
        const top = group ? groupHeight : 0;
        return (
          <HeaderCell
            key={id}
            id={id}
            of="column"
            text={text}
            className={`column-header ${className}`}
            style={{ left, width, top, height: headerHeight - top }}
            sort={sortInfo?.field === dataIndex ? sortInfo.direction : undefined}
          />
        );
      })}
    </div>
  );
});
