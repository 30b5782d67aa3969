import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { useTexts } from "../../shared/ui/TextsContext.tsx";
import { MapBox } from "../maps/MapBox.tsx";
import type { GeoContent } from "./GeoContent.ts";
import { SelectionMap } from "./SelectionMap.ts";

type Props = { content: GeoContent; label: string };

/** The map without its legend. It is loaded on demand, because the map engine is large. */
const GeoMap = observer(function GeoMap({ content, label }: Props) {
  const texts = useTexts();
  const [map, setMap] = useState<SelectionMap>();
  const { clearSelection, layers } = content;
  useEffect(() => {
    map?.showLayers(layers);
    clearSelection();
  }, [map, layers, clearSelection]);
  const { canSelectLocations, isLegendShown, selection, tool } = content;
  useEffect(() => {
    map?.updateControls({ canSelectLocations, isLegendShown, selection, tool });
  }, [map, canSelectLocations, isLegendShown, selection, tool]);
  const createMap = (element: HTMLElement) => {
    const drawn = new SelectionMap(element, content, texts);
    setMap(drawn);
    return drawn;
  };
  return <MapBox label={label} draw={createMap} />;
});

export default GeoMap;
