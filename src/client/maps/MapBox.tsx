import { useEffect, useEffectEvent, useRef } from "react";
import "leaflet/dist/leaflet.css";
import "./map-box.css";

type Props = {
  /** Names the map for screen readers. */
  label: string;
  /** Draws the map into the element, and gives what ends it. */
  draw: (element: HTMLElement) => { close(): void };
};

/**
 * The place of a map. It brings the map engine along: load whatever draws one only when it is to be
 * seen.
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
