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
  const { clearDrawings, layers } = content;
  useEffect(() => {
    map?.showLayers(layers);
    clearDrawings();
  }, [map, layers, clearDrawings]);
  const { canSelect, isLegendShown, selection, tool } = content;
  useEffect(() => {
    map?.showState({ canSelect, isLegendShown, selection, tool });
  }, [map, canSelect, isLegendShown, selection, tool]);
  const draw = (element: HTMLElement) => {
    const drawn = new SelectionMap(element, content, texts);
    setMap(drawn);
    return drawn;
  };
  return <MapBox label={label} draw={draw} />;
});

export default GeoMap;
