import { observer } from "mobx-react-lite";
import { useEffect, useMemo, useState } from "react";
import centerIcon from "../../../shared/ui/icons/center.svg?raw";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { Position } from "../../device/Device.ts";
import { MapBox } from "../../maps/MapBox.tsx";
import type { MapLocation } from "../MapLocation.ts";
import type { LocationMapState } from "../panel/LocationMapState.ts";
import type { LocationPanel } from "../panel/LocationPanel.ts";
import type { Pin } from "./PinLayer.ts";
import { PinMap } from "./PinMap.ts";

type Props = { locationPanel: LocationPanel; map: LocationMapState; userPosition: Position };

const LocationMap = observer(function LocationMap({ locationPanel, map, userPosition }: Props) {
  const { list } = locationPanel;
  const texts = useTexts();
  const [drawnPinMap, setDrawnPinMap] = useState<PinMap>();
  const { selected, matchingLocations } = list;
  const { focusedCode } = map;
  const pins = useMemo(() => matchingLocations.flatMap(toPin), [matchingLocations]);
  const hasSearched = locationPanel.phase !== "waiting";
  useEffect(() => {
    if (hasSearched) drawnPinMap?.showPins({ pins, selected, focused: focusedCode, userPosition });
  }, [drawnPinMap, pins, selected, focusedCode, userPosition, hasSearched]);

  const draw = (element: HTMLElement) => {
    const pinMap = new PinMap(element, texts, map, userPosition, {
      onTap: (hostCode) => map.toggleDetails(hostCode),
      onLongPress: locationPanel.toggleSelectedOnMap,
    });
    pinMap.addButton({
      icon: centerIcon,
      label: texts.IDS_LOCATION,
      className: "map-control-locate",
      onPress: () => void locationPanel.searchAroundUser(),
    });
    setDrawnPinMap(pinMap);
    return pinMap;
  };
  return <MapBox label={texts.MAP} draw={draw} />;
});

function toPin({ hostCode, latitude, longitude }: MapLocation): Pin[] {
  if (latitude === undefined || longitude === undefined) return [];
  return [{ hostCode, position: { latitude, longitude } }];
}

export default LocationMap;
