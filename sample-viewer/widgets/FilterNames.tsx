import { listInForce } from "../dialogs/filters/FilterItem.ts";

type Props = {
  filters: unknown;
  /** The filters around them, which are named elsewhere. */
  around?: unknown;
};

/** What narrows the figures, as far as there is room for it. */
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
