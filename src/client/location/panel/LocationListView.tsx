import { observer } from "mobx-react-lite";
import { useState } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { Select } from "../../../shared/ui/fields/Select.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import { Markup } from "../../../shared/ui/Markup.tsx";
import { PanelContent } from "../../../shared/ui/panel/PanelParts.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { VirtualList } from "../../member-picker/VirtualList.tsx";
import { LocationRow } from "../rows/LocationRow.tsx";
import type { LocationPanel } from "./LocationPanel.ts";
import { SortButton } from "./SortButton.tsx";

type Props = { locationPanel: LocationPanel };

/** Lists the locations that were found. After a failure, lists those that were selected before. */
export const LocationListView = observer(function LocationListView({ locationPanel }: Props) {
  const { failureMessage, list, phase, searchAgain } = locationPanel;
  const texts = useTexts();
  const [scrollTops] = useState(() => new WeakMap<object, number>());
  const { sortedLocations } = list;
  return (
    <>
      {locationPanel.distance && <Options locationPanel={locationPanel} />}
      {phase === "failed" && (
        <div className="location-failure">
          <p role="alert" data-item-id="locationFailureMsg">
            <Markup text={failureMessage} />
          </p>
          <Button onPress={() => void searchAgain()}>{texts.IDS_BTN_REFRESH_R}</Button>
        </div>
      )}
      <PanelContent key={phase} isLoading={phase === "waiting"}>
        {phase === "found" && sortedLocations.length === 0 && (
          <EmptyState icon="location.svg" text={texts.LOCATION_NO_RESULTS} />
        )}
        {phase !== "waiting" && sortedLocations.length > 0 && (
          <VirtualList
            label={texts.LOCATION_TAB_BUTTON_TEXT}
            count={sortedLocations.length}
            source={list.locations}
            scrollTops={scrollTops}
          >
            {(index) => {
              const location = sortedLocations[index];
              return location && <LocationRow locationPanel={locationPanel} location={location} />;
            }}
          </VirtualList>
        )}
      </PanelContent>
    </>
  );
});

const Options = observer(function Options({ locationPanel }: Props) {
  const { searchWithinDistance, distance, selectableDistances, list } = locationPanel;
  const texts = useTexts();
  return (
    <div className="location-options-toolbar primary-font-color">
      <SortButton list={list} />
      <Select
        data-item-id="distanceSelector"
        label={texts.LOCATION_DISTANCE_SELECT_TEXT.trim()}
        options={selectableDistances.map(({ text, value }) => ({ text, value: String(value) }))}
        value={String(distance?.value ?? "")}
        onChange={(value) => void searchWithinDistance(Number(value))}
      />
    </div>
  );
});
