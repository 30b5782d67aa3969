import { type ReactNode, useId, useState } from "react";
import { Floating } from "../../../shared/ui/floating/Floating.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { nameOf, type Place, type PlaceFigures } from "../Place.ts";
import { HighlightIcon } from "./HighlightIcon.tsx";
import { writeFigure } from "./writeFigure.ts";

type Props = { place: Place; figures: PlaceFigures };

/** Shows a figure of the place, its change, and an icon that rates both. */
export function PlaceStatus({ place, figures }: Props) {
  const { fields = [], highlightColor, highlightStyle } = place;
  const { dataFieldName = "", dataFieldPercentId, dataFieldThisId, dateRange } = figures;
  const figureOf = (wanted: number | undefined) =>
    wanted === undefined ? undefined : fields.find(({ id }) => id === wanted)?.value;
  const change = figureOf(dataFieldPercentId);
  if (change === undefined) return null;
  const changeText = `${Number(change) > 0 ? "+" : ""}${writeFigure(change)}%`;
  const valueText = `${writeFigure(figureOf(dataFieldThisId))} ${dataFieldName}`.trim();
  return (
    <Frame label={`${nameOf(place)}: ${changeText} ${valueText}`} dateRange={dateRange}>
      {highlightColor !== undefined && (
        <HighlightIcon look={highlightStyle} color={highlightColor} />
      )}
      <span className="location-item-textual-indicator">
        <b className="indicator-change">{changeText}</b>
        <span>{valueText}</span>
      </span>
    </Frame>
  );
}

interface FrameProps {
  /** The name for screen readers, with the place and its figures. */
  readonly label: string;
  readonly dateRange?: string | undefined;
  readonly children: ReactNode;
}

/** A tap shows the dates of the figures. */
function Frame({ label, dateRange, children }: FrameProps) {
  const texts = useTexts();
  const [target, setTarget] = useState<Element>();
  const datesId = useId();
  if (!dateRange) return <span className="location-item-status">{children}</span>;
  return (
    <>
      <button
        type="button"
        className="location-item-status"
        aria-label={label}
        aria-expanded={target !== undefined}
        onClick={({ currentTarget }) => setTarget(currentTarget)}
      >
        {children}
      </button>
      {target && (
        <Floating
          label={texts.IDS_DATE}
          describedBy={datesId}
          target={target}
          alignment="tc-bc"
          itemId="daterangetooltip"
          onClose={() => setTarget(undefined)}
        >
          <p id={datesId} className="location-item-daterange">
            {dateRange}
          </p>
        </Floating>
      )}
    </>
  );
}
