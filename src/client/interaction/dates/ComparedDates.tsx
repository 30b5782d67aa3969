import { observer } from "mobx-react-lite";
import type { JsonObject } from "../../../shared/core/json.ts";
import { SelectionBar } from "../../../shared/ui/headers/SelectionBar.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import { Markup } from "../../../shared/ui/Markup.tsx";
import { makeUniqueKeys } from "../../../shared/ui/makeUniqueKeys.ts";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { ChartContentView } from "../../chart-widgets/ChartContentView.tsx";
import { getHighlightClasses } from "../../data-grid/cells/describeCell.ts";
import type { GridRow } from "../../data-grid/gridData.ts";
import type { FrameHost } from "../../widgets/frame/FrameHost.ts";
import { LoadNote } from "../../widgets/frame/WidgetFrame.tsx";
import type { WidgetContentProps } from "../../widgets/widgetViews.ts";
import { getComparisonMessage, MEMBER_FIELD, readComparisonTable } from "./readComparisonTable.ts";
import type { SelectedDates } from "./SelectedDates.ts";
import "../../data-grid/cells/highlights.css";
import "../../data-grid/cells/signs.css";
import "./compared-dates.css";

/**
 * The page that compares the dates that the user has selected. For each widget, it shows the chart and a
 * table with the figures for these dates.
 */
export const ComparedDates = observer(function ComparedDates(props: {
  dates: SelectedDates;
  /** The dashboard, which knows whether a widget is loading. */
  frameHost: FrameHost;
}) {
  const { dates, frameHost } = props;
  const { comparedWidgets, comparisonHost } = dates;
  if (!comparisonHost) return null;
  if (comparedWidgets.length === 0) {
    return <EmptyState icon="info.svg" text={comparisonHost.texts.NO_DATA_AVAILABLE} />;
  }
  return (
    <div className="selected-date-ranges">
      {comparedWidgets.map((widget) => (
        <ComparedWidget
          key={widget.id}
          widget={widget}
          host={comparisonHost}
          frameHost={frameHost}
        />
      ))}
    </div>
  );
});

/**
 * The toolbar of the page that compares the selected dates. If no dates are selected any more, it shows a
 * title instead of their number.
 */
export const ComparedDatesBar = observer(function ComparedDatesBar({
  dates,
}: {
  dates: SelectedDates;
}) {
  const { backButtonId, closeComparison, count, countText } = dates;
  const { COMPARE_DATE_RANGES } = useTexts();
  return (
    <SelectionBar
      className="page-bar"
      title={COMPARE_DATE_RANGES}
      isTitleHidden
      count={count > 0 ? countText : COMPARE_DATE_RANGES}
      backId={backButtonId}
      onBack={closeComparison}
    />
  );
});

type WidgetProps = WidgetContentProps & { frameHost: FrameHost };

const ComparedWidget = observer(function ComparedWidget({ widget, host, frameHost }: WidgetProps) {
  const { chart, rangeGrid = {}, title } = widget;
  const message = getComparisonMessage(rangeGrid);
  return (
    <section className="date-range-container paper" aria-label={title}>
      <h2 className="date-range-title">{title}</h2>
      <div className="widget-note">
        <LoadNote widget={widget} host={frameHost} />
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

/** Some highlights have an icon beside the value. The class `has-signs` reserves room for it. */
function getCellClasses(record: GridRow, field: string): string | undefined {
  const highlight = getHighlightClasses(record, field);
  return highlight && `range-cell has-signs ${highlight}`;
}

function RangeGrid({ title, rangeGrid }: { title: string; rangeGrid: JsonObject }) {
  const { fields, hasRowHeaders, headers, rows } = readComparisonTable(rangeGrid);
  const fieldKeys = makeUniqueKeys(fields);
  const hasIcons = rows.some(({ record }) =>
    fields.some((field) => getHighlightClasses(record, field)),
  );
  return (
    <table aria-label={title} className={hasIcons ? "has-range-signs" : undefined}>
      <thead className="secondary-background-color secondary-font-color">
        {headers.map((headerRow, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows of headers never move.
          <tr key={index}>
            {hasRowHeaders && index === 0 && <td rowSpan={headers.length} />}
            {headerRow.map(({ text, colSpan, rowSpan, isAboveNames }, place) => (
              <th
                // biome-ignore lint/suspicious/noArrayIndexKey: headers never move.
                key={place}
                colSpan={colSpan}
                rowSpan={rowSpan}
                scope={colSpan > 1 ? "colgroup" : "col"}
                className={isAboveNames ? "range-names" : undefined}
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
                <td key={fieldKeys[place]} className={getCellClasses(record, field)}>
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
