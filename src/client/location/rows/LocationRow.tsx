import { observer } from "mobx-react-lite";
import { useId } from "react";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { locationNameOf, type MapLocation } from "../MapLocation.ts";
import type { LocationPanel } from "../panel/LocationPanel.ts";
import { formatFigure } from "./formatFigure.ts";
import { LocationStatus } from "./LocationStatus.tsx";
import { LocationText } from "./LocationText.tsx";
import "../../../shared/ui/choices/choices.css";
import "../../../shared/ui/fields/check-box.css";
import "./location-row.css";

const ONE_DECIMAL = { minimumFractionDigits: 1, maximumFractionDigits: 1 };

type Props = { locationPanel: LocationPanel; location: MapLocation };

export const LocationRow = observer(function LocationRow({ locationPanel, location }: Props) {
  const { baseUrl, list } = locationPanel;
  const id = useId();
  return (
    <div className="choice location-item" data-host-code={location.hostCode}>
      <div className="location-item-select">
        <input
          id={id}
          type="checkbox"
          className="check-box-input location-item-checkbox"
          aria-label={locationNameOf(location)}
          checked={list.isSelected(location)}
          onChange={() => list.toggleSelected(location)}
        />
        <Distance locationPanel={locationPanel} location={location} />
      </div>
      <label className="location-item-body" htmlFor={id}>
        <LocationText place={location} baseUrl={baseUrl} />
      </label>
      <div className="location-item-end">
        <LocationStatus location={location} figures={list.figures} />
      </div>
    </div>
  );
});

function Distance({ locationPanel, location }: Props) {
  const texts = useTexts();
  if (location.distance === undefined) return null;
  const text = `${formatFigure(location.distance, ONE_DECIMAL)}${locationPanel.distanceUnitText}`;
  if (!locationPanel.canOpenMapsApp) return <span className="location-distance-icon">{text}</span>;
  return (
    <button
      type="button"
      className="location-distance-icon"
      aria-label={`${texts.MAP}: ${locationNameOf(location)}, ${text}`}
      onClick={() => locationPanel.openInMapsApp(location)}
    >
      <Icon src="location.svg" />
      {text}
    </button>
  );
}
