import { observer } from "mobx-react-lite";
import { Chosen } from "../../ui/choices/Choices.tsx";
import { FilterRow } from "../../ui/choices/FilterRow.tsx";
import { IconButton } from "../../ui/Icon.tsx";
import { LeadsOn } from "../../ui/panel/LeadsOn.tsx";
import { useTexts } from "../../ui/TextsContext.tsx";
import { nameOf } from "../Place.ts";
import type { PlacesInFilters } from "./PlacesInFilters.ts";
import "./places-in-filters.css";

/** The chosen places above the filters of a dashboard. */
export const PlacesInFiltersView = observer(function PlacesInFiltersView(props: {
  chosen: PlacesInFilters;
}) {
  const { isReadOnly, open, places, remove } = props.chosen;
  const texts = useTexts();
  const title = texts.LOCATION_TAB_BUTTON_TEXT;
  return (
    <section className="filter-location-container" data-item-id="locationSelections">
      <FilterRow
        itemId="locationContainer"
        name={places.length > 0 ? `${title} (${places.length})` : title}
        onPress={isReadOnly ? undefined : open}
        end={!isReadOnly && <LeadsOn />}
      >
        {places.length === 0 && (
          <span className="filter-location-none">{texts.NO_LOCATIONS_SELECTED}</span>
        )}
      </FilterRow>
      <div className="filter-locations">
        {places.map((place) => (
          <Chosen
            key={place.hostCode}
            text={nameOf(place)}
            end={
              !isReadOnly && (
                <IconButton
                  src="trashcang.svg"
                  label={`${texts.IDS_BTN_REMOVE_R} ${nameOf(place)}`}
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
