import { listInForce } from "../dialogs/filters/FilterItem.ts";

type Props = {
  filters: unknown;
  /** Filters that are already shown elsewhere, such as those of the dashboard. They are left out here. */
  around?: unknown;
};

/** Shows the names of the widget's filters, as far as they fit. */
export function FilterNames({ filters, around }: Props) {
  const named = new Set(listInForce(around).map(({ displayText }) => displayText));
  const names = listInForce(filters)
    .filter(
      ({ isDownlevelItem, displayText }) => isDownlevelItem !== true && !named.has(displayText),
    )
    .map(({ displayText }) => displayText)
    .join(" · ");
  if (!names) return null;
  return (
    <span className="viewer-filters" title={names}>
      {names}
    </span>
  );
}
