import { listInForce } from "../dialogs/filters/FilterItem.ts";

/** What narrows the figures, as far as there is room for it. */
export function FilterNames({ filters }: { filters: unknown }) {
  const names = listInForce(filters)
    .filter(({ isDownlevelItem }) => isDownlevelItem !== true)
    .map(({ displayText }) => displayText)
    .join(" · ");
  if (!names) return null;
  return (
    <span className="viewer-filters" title={names}>
      {names}
    </span>
  );
}
