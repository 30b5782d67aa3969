import { observer } from "mobx-react-lite";
import { lazy, Suspense } from "react";
import { withTimeout } from "../../../shared/core/withTimeout.ts";
import { Button } from "../../../shared/ui/Button.tsx";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import { ErrorBoundary } from "../../widgets/frame/ErrorBoundary.tsx";
import type { LocationMapState } from "../panel/LocationMapState.ts";
import type { LocationPanel } from "../panel/LocationPanel.ts";
import { LocationRow } from "../rows/LocationRow.tsx";
import "./map-area.css";

const LocationMap = lazy(() => withTimeout(import("./LocationMap.tsx")));

type Props = { locationPanel: LocationPanel; map: LocationMapState };

/** Shows the map with its messages and buttons, and the details of the tapped location. */
export const MapArea = observer(function MapArea({ locationPanel, map }: Props) {
  const { list, phase, userPosition, searchVisibleArea } = locationPanel;
  const texts = useTexts();
  const focusedLocation =
    map.focusedCode === undefined ? undefined : list.findByCode(map.focusedCode);
  return (
    <div className="location-map">
      <div className="location-map-view">
        {userPosition && (
          <ErrorBoundary
            data={[map]}
            text={texts.RELOAD_NEEDED}
            onFailure={() => map.setDrawnMap(undefined)}
          >
            <Suspense>
              <LocationMap locationPanel={locationPanel} map={map} userPosition={userPosition} />
            </Suspense>
          </ErrorBoundary>
        )}
        <div className="recalculate-locations">
          {phase === "waiting" && <p role="status">{texts.RETRIEVING_NEARBY_RESULT}</p>}
          {phase !== "waiting" && map.hasMoved && (
            <Button
              kind="primary"
              className="recalculate-locations-btn"
              data-item-id="recalculateFromMapBtn"
              onPress={() => void searchVisibleArea()}
            >
              {texts.SEARCH_THIS_AREA}
            </Button>
          )}
        </div>
      </div>
      {focusedLocation && (
        <div className="location-map-focused" data-item-id="focusedLocationView">
          <LocationRow locationPanel={locationPanel} location={focusedLocation} />
        </div>
      )}
    </div>
  );
});
