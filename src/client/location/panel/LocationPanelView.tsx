import { observer } from "mobx-react-lite";
import { Button } from "../../../shared/ui/Button.tsx";
import { FilterRow } from "../../../shared/ui/choices/FilterRow.tsx";
import { Pills } from "../../../shared/ui/choices/Pills.tsx";
import { classNames } from "../../../shared/ui/classNames.ts";
import { Segments } from "../../../shared/ui/fields/Segments.tsx";
import { ToggleSwitch } from "../../../shared/ui/fields/ToggleSwitch.tsx";
import { SearchHeaderView } from "../../../shared/ui/headers/SearchHeaderView.tsx";
import {
  ApplyCancelBar,
  PanelButtons,
  PanelContent,
  PanelListFooter,
  PanelTabs,
} from "../../../shared/ui/panel/PanelParts.tsx";
import { PanelView } from "../../../shared/ui/panel/PanelView.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { MemberPickerView } from "../../member-picker/MemberPickerView.tsx";
import { MapArea } from "../map/MapArea.tsx";
import { LocationFilterPage } from "./LocationFilters.ts";
import { LocationListView } from "./LocationListView.tsx";
import type { LocationPanel } from "./LocationPanel.ts";
import { useIsMapBesideList } from "./useIsMapBesideList.ts";
import "./location-panel.css";

type Props = { locationPanel: LocationPanel };

export const LocationPanelView = observer(function LocationPanelView({ locationPanel }: Props) {
  const { hasMap, map, panel } = locationPanel;
  const texts = useTexts();
  const isMapBesideList = useIsMapBesideList();
  return (
    <PanelView
      panel={panel}
      label={texts.IDS_LOCATION}
      edge="right"
      itemId="locationpanel"
      className={classNames("location-panel", hasMap && "location-panel-with-map")}
      beside={
        hasMap && map && isMapBesideList && <MapArea locationPanel={locationPanel} map={map} />
      }
    >
      {(page) =>
        page instanceof LocationFilterPage ? (
          <FilterMembers locationPanel={locationPanel} page={page} />
        ) : (
          <StartPage locationPanel={locationPanel} isDual={isMapBesideList} />
        )
      }
    </PanelView>
  );
});

const StartPage = observer(function StartPage({
  locationPanel,
  isDual,
}: Props & { isDual: boolean }) {
  const { header, isMapShown, map, phase, tab, toggleMap } = locationPanel;
  const texts = useTexts();
  const hasToggle = locationPanel.hasMap && !isDual && tab === "locations" && phase !== "failed";
  return (
    <>
      <SearchHeaderView header={header} />
      {phase !== "off" && <Tabs locationPanel={locationPanel} />}
      <div className="location-content">
        <Content locationPanel={locationPanel} />
        {locationPanel.hasMap && map && !isDual && (
          <div
            className={classNames(
              "location-map-place",
              !(hasToggle && isMapShown) && "location-map-parked",
            )}
            inert={!(hasToggle && isMapShown)}
          >
            <MapArea locationPanel={locationPanel} map={map} />
          </div>
        )}
      </div>
      {hasToggle && (
        <PanelListFooter>
          <Button
            kind="text"
            className="location-switch"
            data-item-id="listMapToggle"
            onPress={toggleMap}
          >
            {isMapShown ? texts.SHOW_LIST : texts.SHOW_MAP}
          </Button>
        </PanelListFooter>
      )}
      {locationPanel.canApply ? (
        <ApplyCancelBar applyId="applySelectionsBtn" />
      ) : (
        <PanelButtons>
          <Button data-item-id="cancelBtn" onPress={locationPanel.panel.cancelPage}>
            {texts.IDS_BTN_CANCEL_C}
          </Button>
        </PanelButtons>
      )}
    </>
  );
});

const Tabs = observer(function Tabs({ locationPanel }: Props) {
  const { filters, phase, showTab, tab } = locationPanel;
  const texts = useTexts();
  const count = filters.editors.length > 0 ? ` (${filters.activeCount})` : "";
  return (
    <PanelTabs>
      <Segments
        isFullWidth
        label={texts.IDS_LOCATION}
        segments={[
          {
            value: "locations" as const,
            text: texts.LOCATION_TAB_BUTTON_TEXT,
            itemId: "locationTab",
          },
          {
            value: "filters" as const,
            text: texts.IDS_CONTEXT_FILTER + count,
            itemId: "locationFiltersTab",
            // The filters arrive with the first successful search.
            isDisabled: phase === "failed" && filters.editors.length === 0,
          },
        ]}
        value={tab}
        onChange={(chosen) => void showTab(chosen)}
      />
    </PanelTabs>
  );
});

const Content = observer(function Content({ locationPanel }: Props) {
  if (locationPanel.phase === "off") return <TurnOnLocationService locationPanel={locationPanel} />;
  return locationPanel.tab === "filters" ? (
    <Filters locationPanel={locationPanel} />
  ) : (
    <LocationListView locationPanel={locationPanel} />
  );
});

/** Shown until the user has allowed the client to use the device's location. */
function TurnOnLocationService({ locationPanel }: Props) {
  const texts = useTexts();
  return (
    <PanelContent className="enable-location">
      <ToggleSwitch
        itemId="locationtoggle"
        className="location-container primary-font-color"
        label={texts.IDS_LOCATION}
        checked={false}
        onChange={locationPanel.turnOnLocationService}
      />
      <p className="enable-location-help">{texts.LOCATION_SERVICES_TURNON_MESSAGE}</p>
    </PanelContent>
  );
}

const Filters = observer(function Filters({ locationPanel }: Props) {
  return (
    <PanelContent
      isLoading={locationPanel.phase === "waiting" && locationPanel.filters.editors.length === 0}
    >
      {locationPanel.filters.editors.map((choice) => (
        <FilterRow
          key={choice.filter.recordId}
          name={
            choice.title +
            (choice.selectedMembers.length > 0 ? ` (${choice.selectedMembers.length})` : "")
          }
          onPress={() => locationPanel.openFilter(choice)}
        >
          <Pills names={choice.pillTexts ?? []} />
        </FilterRow>
      ))}
    </PanelContent>
  );
});

const FilterMembers = observer(function FilterMembers(props: Props & { page: LocationFilterPage }) {
  const { page, locationPanel } = props;
  const texts = useTexts();
  const leave = () => locationPanel.storeAndCloseFilter(page.editor);
  return (
    <MemberPickerView picker={page.editor.picker} onBack={leave}>
      <PanelButtons>
        <Button data-item-id="cancelBtn" onPress={locationPanel.panel.cancelPage}>
          {texts.IDS_BTN_CANCEL_C}
        </Button>
        <Button kind="primary" data-item-id="filterDoneButton" onPress={leave}>
          {texts.DONE}
        </Button>
      </PanelButtons>
    </MemberPickerView>
  );
});
