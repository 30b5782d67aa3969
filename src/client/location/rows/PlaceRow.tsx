import { observer } from "mobx-react-lite";
import { useId } from "react";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { type Place, placeNameOf } from "../Place.ts";
import type { LocationPanel } from "../panel/LocationPanel.ts";
import { formatFigure } from "./formatFigure.ts";
import { PlaceStatus } from "./PlaceStatus.tsx";
import { PlaceText } from "./PlaceText.tsx";
import "../../../shared/ui/choices/choices.css";
import "../../../shared/ui/fields/check-box.css";
import "./place-row.css";

const ONE_DECIMAL = { minimumFractionDigits: 1, maximumFractionDigits: 1 };

type Props = { locationPanel: LocationPanel; place: Place };

export const PlaceRow = observer(function PlaceRow({ locationPanel, place }: Props) {
  const { baseUrl, list } = locationPanel;
  const id = useId();
  return (
    <div className="choice location-item" data-host-code={place.hostCode}>
      <div className="location-item-select">
        <input
          id={id}
          type="checkbox"
          className="check-box-input location-item-checkbox"
          aria-label={placeNameOf(place)}
          checked={list.isChosen(place)}
          onChange={() => list.toggle(place)}
        />
        <Distance locationPanel={locationPanel} place={place} />
      </div>
      <label className="location-item-body" htmlFor={id}>
        <PlaceText place={place} baseUrl={baseUrl} />
      </label>
      <div className="location-item-end">
        <PlaceStatus place={place} figures={list.figures} />
      </div>
    </div>
  );
});

function Distance({ locationPanel, place }: Props) {
  const texts = useTexts();
  if (place.distance === undefined) return null;
  const text = `${formatFigure(place.distance, ONE_DECIMAL)}${locationPanel.unitText}`;
  if (!locationPanel.canOpenMapsApp) return <span className="location-distance-icon">{text}</span>;
  return (
    <button
      type="button"
      className="location-distance-icon"
      aria-label={`${texts.MAP}: ${placeNameOf(place)}, ${text}`}
      onClick={() => locationPanel.openInMapsApp(place)}
    >
      <Icon src="location.svg" />
      {text}
    </button>
  );
}
