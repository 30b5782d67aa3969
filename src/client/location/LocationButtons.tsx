import { observer } from "mobx-react-lite";
import { classNames } from "../../shared/ui/classNames.ts";
import { Icon, IconButton } from "../../shared/ui/Icon.tsx";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import type { Locations } from "./Locations.ts";
import "./location-buttons.css";

/**
 * Shows which locations are selected. One button opens the panel with all locations, the other clears the
 * selection.
 */
export const LocationButtons = observer(function LocationButtons(props: { locations: Locations }) {
  const {
    appliedLocations,
    clearSelectionAfterConfirmation,
    isSupported,
    selectionLabel,
    openPanelForAllDashboards,
  } = props.locations;
  const texts = useTexts();
  if (!isSupported) return null;
  return (
    <>
      <button
        type="button"
        title={texts.IDS_LOCATION}
        aria-label={classNames(texts.IDS_LOCATION, selectionLabel)}
        className={classNames(
          "location-button",
          selectionLabel !== "" && "location-button-expanded",
        )}
        data-item-id="locationButton"
        onClick={openPanelForAllDashboards}
      >
        <Icon src="location.svg" />
        {selectionLabel && <span className="location-button-text">{selectionLabel}</span>}
      </button>
      {appliedLocations.length > 0 && (
        <IconButton
          data-item-id="clearLocationFiltersButton"
          src="trashcang.svg"
          label={`${texts.CLEAR}: ${texts.LOCATION_TAB_BUTTON_TEXT}`}
          onPress={() => void clearSelectionAfterConfirmation()}
        />
      )}
    </>
  );
});
