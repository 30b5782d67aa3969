import { observer } from "mobx-react-lite";
import { useState } from "react";
import { Button } from "../../../shared/ui/Button.tsx";
import { Select } from "../../../shared/ui/fields/Select.tsx";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";
import { Markup } from "../../../shared/ui/Markup.tsx";
import { PanelContent } from "../../../shared/ui/panel/PanelParts.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { VirtualList } from "../../member-picker/VirtualList.tsx";
import { PlaceRow } from "../rows/PlaceRow.tsx";
import type { LocationPanel } from "./LocationPanel.ts";
import { SortButton } from "./SortButton.tsx";

type Props = { locationPanel: LocationPanel };

/** Lists the locations that were found. After a failure, lists those that were selected before. */
export const PlaceListView = observer(function PlaceListView({ locationPanel }: Props) {
  const { failure, list, phase, retry } = locationPanel;
  const texts = useTexts();
  const [scrollTops] = useState(() => new WeakMap<object, number>());
  const { sorted } = list;
  return (
    <>
      {locationPanel.distance && <Options locationPanel={locationPanel} />}
      {phase === "failed" && (
        <div className="location-failure">
          <p role="alert" data-item-id="locationFailureMsg">
            <Markup text={failure} />
          </p>
          <Button onPress={() => void retry()}>{texts.IDS_BTN_REFRESH_R}</Button>
        </div>
      )}
      <PanelContent key={phase} isLoading={phase === "waiting"}>
        {phase === "found" && sorted.length === 0 && (
          <EmptyState icon="location.svg" text={texts.LOCATION_NO_RESULTS} />
        )}
        {phase !== "waiting" && sorted.length > 0 && (
          <VirtualList
            label={texts.LOCATION_TAB_BUTTON_TEXT}
            count={sorted.length}
            source={list.rows}
            scrollTops={scrollTops}
          >
            {(index) => {
              const place = sorted[index];
              return place && <PlaceRow locationPanel={locationPanel} place={place} />;
            }}
          </VirtualList>
        )}
      </PanelContent>
    </>
  );
});

const Options = observer(function Options({ locationPanel }: Props) {
  const { chooseDistance, distance, distances, list } = locationPanel;
  const texts = useTexts();
  return (
    <div className="location-options-toolbar primary-font-color">
      <SortButton list={list} />
      <Select
        data-item-id="distanceSelector"
        label={texts.LOCATION_DISTANCE_SELECT_TEXT.trim()}
        options={distances.map(({ text, value }) => ({ text, value: String(value) }))}
        value={String(distance?.value ?? "")}
        onChange={(value) => void chooseDistance(Number(value))}
      />
    </div>
  );
});
