import { observer } from "mobx-react-lite";
import type { JsonObject } from "../../../shared/core/json.ts";
import { SelectionBar } from "../../../shared/ui/headers/SelectionBar.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import { Markup } from "../../../shared/ui/Markup.tsx";
import { makeUniqueKeys } from "../../../shared/ui/makeUniqueKeys.ts";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { ChartContentView } from "../../chart-widgets/ChartContentView.tsx";
import { highlightOf } from "../../data-grid/cells/describeCell.ts";
import type { GridRow } from "../../data-grid/gridData.ts";
import type { FrameHost } from "../../widgets/frame/FrameHost.ts";
import { LoadNote } from "../../widgets/frame/WidgetFrame.tsx";
import type { WidgetContentProps } from "../../widgets/widgetViews.ts";
import type { MarkedDates } from "./MarkedDates.ts";
import { MEMBER_FIELD, rangeGridMessageOf, readRangeGrid } from "./readRangeGrid.ts";
import "../../data-grid/cells/highlights.css";
import "../../data-grid/cells/signs.css";
import "./compared-dates.css";

/**
 * The page that compares the selected dates. It shows the chart of each widget, and its figures for these
 * dates.
 */
export const ComparedDates = observer(function ComparedDates(props: {
  dates: MarkedDates;
  /** The dashboard that contains the widgets. */
  frame: FrameHost;
}) {
  const { dates, frame } = props;
  const { comparedWidgets, pageHost } = dates;
  if (!pageHost) return null;
  if (comparedWidgets.length === 0) {
    return <EmptyState icon="info.svg" text={pageHost.texts.NO_DATA_AVAILABLE} />;
  }
  return (
    <div className="selected-date-ranges">
      {comparedWidgets.map((widget) => (
        <ComparedWidget key={widget.id} widget={widget} host={pageHost} frame={frame} />
      ))}
    </div>
  );
});

/**
 * The toolbar of the page that compares dates. After a return to the dashboard, no dates are selected, but
 * this page can still be opened. The toolbar then shows no count.
 */
export const ComparedDatesBar = observer(function ComparedDatesBar({
  dates,
}: {
  dates: MarkedDates;
}) {
  const { backId, closePage, count, countText } = dates;
  const { COMPARE_DATE_RANGES } = useTexts();
  return (
    <SelectionBar
      className="page-bar"
      title={COMPARE_DATE_RANGES}
      hidesTitle
      count={count > 0 ? countText : COMPARE_DATE_RANGES}
      backId={backId}
      onBack={closePage}
    />
  );
});

type WidgetProps = WidgetContentProps & { frame: FrameHost };

const ComparedWidget = observer(function ComparedWidget({ widget, host, frame }: WidgetProps) {
  const { chart, rangeGrid = {}, title } = widget;
  const message = rangeGridMessageOf(rangeGrid);
  return (
    <section className="date-range-container paper" aria-label={title}>
      <h2 className="date-range-title">{title}</h2>
      <div className="widget-note">
        <LoadNote widget={widget} host={frame} />
      </div>
      <div className="range-container">
        {chart && (
          <div className="range-chart">
            <ChartContentView widget={widget} host={host} />
          </div>
        )}
        <div className="range-grid" data-item-id="rangeGrid">
          {message ? (
            <div>
              <Markup text={message} />
            </div>
          ) : (
            <RangeGrid title={title} rangeGrid={rangeGrid} />
          )}
        </div>
      </div>
    </section>
  );
});

/** Highlighted cells have classes that also place the icon which some highlights have. */
function classOf(record: GridRow, field: string): string | undefined {
  const highlight = highlightOf(record, field);
  return highlight && `range-cell has-signs ${highlight}`;
}

function RangeGrid({ title, rangeGrid }: { title: string; rangeGrid: JsonObject }) {
  const { fields, hasRowHeaders, headers, rows } = readRangeGrid(rangeGrid);
  const fieldKeys = makeUniqueKeys(fields);
  const hasSigns = rows.some(({ record }) => fields.some((field) => highlightOf(record, field)));
  return (
    <table aria-label={title} className={hasSigns ? "has-range-signs" : undefined}>
      <thead className="secondary-background-color secondary-font-color">
        {headers.map((line, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows of headers never move.
          <tr key={index}>
            {hasRowHeaders && index === 0 && <td rowSpan={headers.length} />}
            {line.map(({ text, columns, lines, isOfNames }, place) => (
              <th
                // biome-ignore lint/suspicious/noArrayIndexKey: headers never move.
                key={place}
                colSpan={columns}
                rowSpan={lines}
                scope={columns > 1 ? "colgroup" : "col"}
                className={isOfNames ? "range-names" : undefined}
              >
                {text}
              </th>
            ))}
          </tr>
        ))}
      </thead>
      <tbody>
        {rows.map(({ header, record }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows never move, and names can repeat.
          <tr key={index}>
            {hasRowHeaders && <th scope="row">{header}</th>}
            {fields.map((field, place) =>
              field === MEMBER_FIELD ? (
                <th key={fieldKeys[place]} scope="row">
                  {String(record.member ?? "")}
                </th>
              ) : (
                <td key={fieldKeys[place]} className={classOf(record, field)}>
                  {String(record[field] ?? "")}
                </td>
              ),
            )}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
