import { type ReactNode, useState } from "react";
import { Floating } from "../../../shared/ui/floating/Floating.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { Place, PlaceFigures } from "../Place.ts";
import { HighlightIcon } from "./HighlightIcon.tsx";

type Props = { place: Place; figures: PlaceFigures };

/** How the place is doing: a figure, its change, and a sign for both. */
export function PlaceStatus({ place, figures }: Props) {
  const { fields = [], highlightColor, highlightStyle } = place;
  const { dataFieldName = "", dataFieldPercentId, dataFieldThisId, dateRange } = figures;
  const figureOf = (wanted: number | undefined) =>
    wanted === undefined ? undefined : fields.find(({ id }) => id === wanted)?.value;
  const change = figureOf(dataFieldPercentId);
  if (change === undefined) return null;
  return (
    <Frame dateRange={dateRange}>
      {highlightColor !== undefined && (
        <HighlightIcon look={highlightStyle} color={highlightColor} />
      )}
      <span className="location-item-textual-indicator">
        <b className="indicator-change">
          {Number(change) > 0 && "+"}
          {change}%
        </b>
        <span>
          {figureOf(dataFieldThisId)} {dataFieldName}
        </span>
      </span>
    </Frame>
  );
}

/** A tap tells which dates the figures are of. */
function Frame({ dateRange, children }: { dateRange?: string | undefined; children: ReactNode }) {
  const texts = useTexts();
  const [target, setTarget] = useState<Element>();
  if (!dateRange) return <span className="location-item-status">{children}</span>;
  return (
    <>
      <button
        type="button"
        className="location-item-status"
        aria-expanded={target !== undefined}
        onClick={({ currentTarget }) => setTarget(currentTarget)}
      >
        {children}
      </button>
      {target && (
        <Floating
          label={texts.IDS_DATE}
          target={target}
          alignment="tc-bc"
          itemId="daterangetooltip"
          onClose={() => setTarget(undefined)}
        >
          <p className="location-item-daterange">{dateRange}</p>
        </Floating>
      )}
    </>
  );
}
