import { observer } from "mobx-react-lite";
import { ChoiceFolder, ChoicesTitle, SelectedRow } from "../../../shared/ui/choices/Choices.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { locationNameOf } from "../MapLocation.ts";
import type { FilterPanelLocations } from "./FilterPanelLocations.ts";
import "./filter-panel-locations.css";

/** Shows the selected locations above the filters of a dashboard. */
export const FilterPanelLocationsView = observer(function FilterPanelLocationsView(props: {
  chosen: FilterPanelLocations;
}) {
  const { isReadOnly, openLocationPanel, selected, deselect } = props.chosen;
  const texts = useTexts();
  const title = texts.LOCATION_TAB_BUTTON_TEXT;
  const titleWithCount = selected.length > 0 ? `${title} (${selected.length})` : title;
  return (
    <section
      className="filter-location-container primary-font-color"
      data-item-id="locationSelections"
    >
      {isReadOnly ? (
        <ChoicesTitle>{titleWithCount}</ChoicesTitle>
      ) : (
        <ChoiceFolder text={titleWithCount} onOpen={openLocationPanel} />
      )}
      {selected.length === 0 && (
        <p className="filter-locations-none">{texts.NO_LOCATIONS_SELECTED}</p>
      )}
      <div className="filter-locations">
        {selected.map((location) => (
          <SelectedRow
            key={location.hostCode}
            text={locationNameOf(location)}
            end={
              !isReadOnly && (
                <IconButton
                  src="trashcang.svg"
                  label={`${texts.IDS_BTN_REMOVE_R}: ${locationNameOf(location)}`}
                  onPress={() => deselect(location)}
                />
              )
            }
          />
        ))}
      </div>
    </section>
  );
});
