import { listActiveFilters } from "../dialogs/filters/FilterItem.ts";

type Props = {
  filters: unknown;
  /** Filters that are already shown elsewhere, such as those of the dashboard. They are left out here. */
  excluded?: unknown;
};

/** Shows the names of the widget's filters, as far as they fit. */
export function FilterNames({ filters, excluded }: Props) {
  const excludedTexts = new Set(listActiveFilters(excluded).map(({ displayText }) => displayText));
  const names = listActiveFilters(filters)
    .filter(
      ({ isDownlevelItem, displayText }) =>
        isDownlevelItem !== true && !excludedTexts.has(displayText),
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
