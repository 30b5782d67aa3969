import { observer } from "mobx-react-lite";
import { makeUniqueKeys } from "../../../shared/ui/makeUniqueKeys.ts";
import type { GridModel } from "../GridModel.ts";
import type { ColumnBand } from "./arrangeColumns.ts";
import { HeaderCell } from "./HeaderCell.tsx";

type Props = { grid: GridModel; band: ColumnBand; columnsBefore: number };

/** The headers of columns that scroll together, below the headers of their groups. */
export const ColumnHeaders = observer(function ColumnHeaders(props: Props) {
  const { grid, band, columnsBefore } = props;
  const { sortInfo, layout } = grid;
  const { groupHeight, headerHeight } = layout;
  const groupKeys = makeUniqueKeys(band.groups.map(({ id }) => id));
  const columnKeys = makeUniqueKeys(band.columns.map(({ id }) => id));
  return (
    <div className="column-headers" style={{ width: band.width }}>
      {band.groups.map((group, position) => (
        <HeaderCell
          key={groupKeys[position]}
          id={group.id}
          kind="group"
          text={group.text}
          className="header-group-content"
          style={{ left: group.left, width: group.width, height: groupHeight }}
        />
      ))}
      {band.columns.map(({ id, dataIndex, text, className, left, width, group }, position) => {
        const top = group ? groupHeight : 0;
        return (
          <HeaderCell
            key={columnKeys[position]}
            id={id}
            kind="column"
            text={text}
            column={columnsBefore + position + 1}
            label={group && `${text}, ${group.text}`}
            className={`column-header ${className}`}
            style={{ left, width, top, height: headerHeight - top }}
            sort={sortInfo?.field === dataIndex ? sortInfo.direction : undefined}
          />
        );
      })}
    </div>
  );
});
