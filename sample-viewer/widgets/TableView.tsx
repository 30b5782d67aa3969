import { observer } from "mobx-react-lite";
import { toObject } from "../../src/shared/core/json.ts";
import type { ViewerWidget } from "../dashboard/ViewerWidget.ts";
import { useRecord } from "./useRecord.ts";
import "./table-view.css";

type Row = { readonly rowId?: string; readonly [field: string]: unknown };

/** The figures of a grid, as they are. */
export const TableView = observer(function TableView({ widget }: { widget: ViewerWidget }) {
  const { record } = widget;
  useRecord(record);
  const headers = toObject(record.getPath("swapGrid.columns.headerMap"));
  const fields = listOf<string>(record.getPath("swapGrid.columns.leafHeaders"));
  const records = listOf<Row>(record.getPath("swapGrid.records"));
  const totals = listOf<Row>(record.getPath("swapGrid.rowTotals"));
  const draw = (row: Row, index: number) => (
    <tr key={`${row.rowId} ${index}`}>
      {fields.map((field) => (
        <td key={field}>{String(row[field] ?? "")}</td>
      ))}
    </tr>
  );
  return (
    <div className="viewer-table">
      <table>
        <thead>
          <tr>
            {fields.map((field) => (
              <th key={field} scope="col">
                {String(toObject(headers[field]).text ?? "")}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>{records.map(draw)}</tbody>
        <tfoot>{totals.map(draw)}</tfoot>
      </table>
    </div>
  );
});

function listOf<Item>(given: unknown): readonly Item[] {
  return Array.isArray(given) ? given : [];
}
