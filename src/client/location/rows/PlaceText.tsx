import { Markup } from "../../../shared/ui/Markup.tsx";
import { nameOf, type Place } from "../Place.ts";
import { writeFigure } from "./writeFigure.ts";

/** What the server tells of a place: in its own words, else field by field, else its name alone. */
export function PlaceText({ place, baseUrl }: { place: Place; baseUrl: string }) {
  const { fields = [], formattedResponse } = place;
  if (formattedResponse !== undefined) {
    return <Markup text={formattedResponse} richTextBase={baseUrl} />;
  }
  if (fields.length === 0) return <span className="location-field">{nameOf(place)}</span>;
  return fields.map(({ name, value }, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: fields can share their name, and never move.
    <span key={index} className="location-item-field">
      <span className="location-item-field-label">{name}:</span> {writeFigure(value)}
    </span>
  ));
}
