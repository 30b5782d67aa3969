import { type ReactNode, useId, useState } from "react";
import { FloatingLayer } from "../../../shared/ui/floating/FloatingLayer.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { type LocationFigures, locationNameOf, type MapLocation } from "../MapLocation.ts";
import { formatFigure } from "./formatFigure.ts";
import { HighlightIcon } from "./HighlightIcon.tsx";

type Props = { location: MapLocation; figures: LocationFigures };

/** Shows a figure of the location, its change, and an icon that rates both. */
export function LocationStatus({ location, figures }: Props) {
  const { fields = [], highlightColor, highlightStyle } = location;
  const { dataFieldName = "", dataFieldPercentId, dataFieldThisId, dateRange } = figures;
  const figureOf = (fieldId: number | undefined) =>
    fieldId === undefined ? undefined : fields.find(({ id }) => id === fieldId)?.value;
  const change = figureOf(dataFieldPercentId);
  if (change === undefined) return null;
  const changeText = `${Number(change) > 0 ? "+" : ""}${formatFigure(change)}%`;
  const valueText = `${formatFigure(figureOf(dataFieldThisId))} ${dataFieldName}`.trim();
  return (
    <DateRangeButton
      label={`${locationNameOf(location)}: ${changeText} ${valueText}`}
      dateRange={dateRange}
    >
      {highlightColor !== undefined && (
        <HighlightIcon style={highlightStyle} color={highlightColor} />
      )}
      <span className="location-item-textual-indicator">
        <b className="indicator-change">{changeText}</b>
        <span>{valueText}</span>
      </span>
    </DateRangeButton>
  );
}

interface FrameProps {
  /** The name for screen readers, with the location and its figures. */
  readonly label: string;
  readonly dateRange?: string | undefined;
  readonly children: ReactNode;
}

/** A button around the figures of a location. A tap shows their dates. */
function DateRangeButton({ label, dateRange, children }: FrameProps) {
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
        <FloatingLayer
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
        </FloatingLayer>
      )}
    </>
  );
}
