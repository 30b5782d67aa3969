import { observer } from "mobx-react-lite";
import { useEffect, useMemo, useState } from "react";
import centerIcon from "../../../shared/ui/icons/center.svg?raw";
import { useTexts } from "../../../shared/ui/TextsContext.tsx";
import type { Position } from "../../device/Device.ts";
import { MapBox } from "../../maps/MapBox.tsx";
import type { Place } from "../Place.ts";
import type { LocationPanel } from "../panel/LocationPanel.ts";
import type { PlaceMap } from "../panel/PlaceMap.ts";
import type { Pin } from "./PinLayer.ts";
import { PinMap } from "./PinMap.ts";

type Props = { locationPanel: LocationPanel; map: PlaceMap; here: Position };

const LocationMap = observer(function LocationMap({ locationPanel, map, here }: Props) {
  const { list } = locationPanel;
  const texts = useTexts();
  const [drawn, setDrawn] = useState<PinMap>();
  const { chosen, matchingPlaces } = list;
  const { focused } = map;
  const pins = useMemo(() => matchingPlaces.flatMap(toPin), [matchingPlaces]);
  const isSettled = locationPanel.phase !== "waiting";
  useEffect(() => {
    if (isSettled) drawn?.show({ pins, chosen, focused, here });
  }, [drawn, pins, chosen, focused, here, isSettled]);

  const draw = (element: HTMLElement) => {
    const pinMap = new PinMap(element, texts, map, here, {
      onTap: (hostCode) => map.toggleFocus(hostCode),
      onHold: locationPanel.onPinHold,
    });
    pinMap.addButton({
      icon: centerIcon,
      label: texts.IDS_LOCATION,
      className: "map-control-locate",
      onPress: () => void locationPanel.goToUserPosition(),
    });
    setDrawn(pinMap);
    return pinMap;
  };
  return <MapBox label={texts.MAP} draw={draw} />;
});

function toPin({ hostCode, latitude, longitude }: Place): Pin[] {
  if (latitude === undefined || longitude === undefined) return [];
  return [{ hostCode, position: { latitude, longitude } }];
}

export default LocationMap;
