import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useEffectEvent,
  useRef,
} from "react";
import { classNames } from "../classNames.ts";
import type { CloseCause, FloatingLayers } from "./FloatingLayers.ts";
import { Modal } from "./Modal.tsx";
import type { Alignment } from "./place.ts";
import { type Target, useBeside } from "./useBeside.ts";
import "./floating.css";

const LayersContext = createContext<FloatingLayers | undefined>(undefined);

/** All layers drawn inside are known to the given list. */
export const FloatingLayersProvider = LayersContext.Provider;

export function useFloatingLayers(): FloatingLayers | undefined {
  return useContext(LayersContext);
}

type Props = {
  /** The layer's name for screen readers. */
  label: string;
  /** The id of what it says or asks, which is read with the name. */
  describedBy?: string | undefined;
  /** Selectors of what gets the focus first, by preference. */
  starts?: readonly string[];
  onClose: (cause: CloseCause) => void;
  /** Beside this; without it, at the edge or in the middle of the screen. */
  target?: Target | null | undefined;
  alignment?: Alignment | undefined;
  edge?: "left" | "right" | "bottom" | undefined;
  className?: string;
  itemId?: string | undefined;
  children: ReactNode;
};

/** Takes the place of a layer that waits. It is closed with the page all the same. */
export function WaitingLayer({ onLeave }: { onLeave: () => void }) {
  const layers = useFloatingLayers();
  const leave = useEffectEvent(onLeave);
  useEffect(() => layers?.add((cause) => cause === "left" && leave()), [layers]);
  return null;
}

/** A menu or panel over the page. It shows as long as it is drawn. */
export function Floating(props: Props) {
  const { label, describedBy, starts, onClose, target, alignment = "tl-bl", edge } = props;
  const { className, itemId, children } = props;
  const panel = useRef<HTMLDivElement>(null);
  const layers = useFloatingLayers();
  const close = useEffectEvent(onClose);
  useEffect(() => layers?.add((cause) => close(cause)), [layers]);
  useBeside(panel, target, alignment);

  const position = target ? "floating-beside" : `floating-${edge ?? "centre"}`;
  return (
    <Modal
      className="floating-layer"
      aria-label={label}
      aria-describedby={describedBy}
      starts={starts}
      onDismiss={() => onClose("dismissed")}
      onBack={() => onClose("back")}
    >
      <div
        ref={panel}
        className={classNames(
          "floating",
          position,
          edge === "right" ? "primary-section" : "primary-background-color primary-font-color",
          className,
        )}
        data-item-id={itemId}
      >
        {children}
      </div>
    </Modal>
  );
}
