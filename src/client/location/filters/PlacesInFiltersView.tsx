import { observer } from "mobx-react-lite";
import { ChoiceFolder, ChoicesTitle, ChosenRow } from "../../../shared/ui/choices/Choices.tsx";
import { IconButton } from "../../../shared/ui/Icon.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { placeNameOf } from "../Place.ts";
import type { PlacesInFilters } from "./PlacesInFilters.ts";
import "./places-in-filters.css";

/** Shows the selected locations above the filters of a dashboard. */
export const PlacesInFiltersView = observer(function PlacesInFiltersView(props: {
  chosen: PlacesInFilters;
}) {
  const { isReadOnly, open, places, remove } = props.chosen;
  const texts = useTexts();
  const title = texts.LOCATION_TAB_BUTTON_TEXT;
  const heading = places.length > 0 ? `${title} (${places.length})` : title;
  return (
    <section
      className="filter-location-container primary-font-color"
      data-item-id="locationSelections"
    >
      {isReadOnly ? (
        <ChoicesTitle>{heading}</ChoicesTitle>
      ) : (
        <ChoiceFolder text={heading} onOpen={open} />
      )}
      {places.length === 0 && (
        <p className="filter-locations-none">{texts.NO_LOCATIONS_SELECTED}</p>
      )}
      <div className="filter-locations">
        {places.map((place) => (
          <ChosenRow
            key={place.hostCode}
            text={placeNameOf(place)}
            end={
              !isReadOnly && (
                <IconButton
                  src="trashcang.svg"
                  label={`${texts.IDS_BTN_REMOVE_R}: ${placeNameOf(place)}`}
                  onPress={() => remove(place)}
                />
              )
            }
          />
        ))}
      </div>
    </section>
  );
});
