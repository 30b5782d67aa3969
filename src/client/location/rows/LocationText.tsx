import { Markup } from "../../../shared/ui/Markup.tsx";
import { locationNameOf, type MapLocation } from "../MapLocation.ts";
import { formatFigure } from "./formatFigure.ts";

/** Shows the server's text about a location. If there is none, shows its fields, or only its name. */
export function LocationText({ place, baseUrl }: { place: MapLocation; baseUrl: string }) {
  const { fields = [], formattedResponse } = place;
  if (formattedResponse !== undefined) {
    return <Markup text={formattedResponse} richTextBaseUrl={baseUrl} />;
  }
  if (fields.length === 0) return <span className="location-field">{locationNameOf(place)}</span>;
  return fields.map(({ name, value }, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: fields can have the same name, and are never reordered.
    <span key={index} className="location-item-field">
      <span className="location-item-field-label">{name}:</span> {formatFigure(value)}
    </span>
  ));
}
