import { useEffect, useEffectEvent, useRef } from "react";
import "leaflet/dist/leaflet.css";
import "./map-box.css";

type Props = {
  /** The name of the map for screen readers. */
  label: string;
  /** Draws the map in the element, and returns an object that removes it again. */
  draw: (element: HTMLElement) => { close(): void };
};

/**
 * An element with a map. The code of `draw` includes the large map engine, so load that code only when the
 * map is visible.
 */
export function MapBox({ label, draw }: Props) {
  const element = useRef<HTMLElement>(null);
  const begin = useEffectEvent(draw);
  useEffect(() => {
    const map = element.current && begin(element.current);
    return () => map?.close();
  }, []);
  return <section ref={element} className="map-box" aria-label={label} />;
}
