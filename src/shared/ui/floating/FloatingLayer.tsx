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
import type { Alignment } from "./layerPosition.ts";
import { Modal } from "./Modal.tsx";
import { type Target, usePositionBeside } from "./usePositionBeside.ts";
import "./floating-layer.css";

const LayersContext = createContext<FloatingLayers | undefined>(undefined);

/** Registers all layers inside with a `FloatingLayers` object, which can then close them. */
export const FloatingLayersProvider = LayersContext.Provider;

export function useFloatingLayers(): FloatingLayers | undefined {
  return useContext(LayersContext);
}

type Props = {
  /** The name of the layer for screen readers. */
  label: string;
  /** The id of an element that describes the layer. Screen readers read it after the name. */
  describedBy?: string | undefined;
  /** Selectors for the element that gets the focus first. The first selector with a match is used. */
  initialFocus?: readonly string[];
  onClose: (cause: CloseCause) => void;
  /**
   * The element or position beside which the layer appears. Without it, the layer is at the edge or in the
   * middle of the screen.
   */
  target?: Target | null | undefined;
  alignment?: Alignment | undefined;
  edge?: "left" | "right" | "bottom" | undefined;
  className?: string;
  itemId?: string | undefined;
  children: ReactNode;
};

/**
 * Replaces a layer that can't open yet, because something else covers the page. Calls `onLeave` when the user
 * leaves the page.
 */
export function PendingLayer({ onLeave }: { onLeave: () => void }) {
  const layers = useFloatingLayers();
  const leave = useEffectEvent(onLeave);
  useEffect(() => layers?.registerLayer((cause) => cause === "left" && leave()), [layers]);
  return null;
}

/** A menu or panel above the page. It is visible as long as this component exists. */
export function FloatingLayer(props: Props) {
  const { label, describedBy, initialFocus, onClose, target, alignment = "tl-bl", edge } = props;
  const { className, itemId, children } = props;
  const panel = useRef<HTMLDivElement>(null);
  const layers = useFloatingLayers();
  const close = useEffectEvent(onClose);
  useEffect(() => layers?.registerLayer((cause) => close(cause)), [layers]);
  usePositionBeside(panel, target, alignment);

  const position = target ? "floating-beside" : `floating-${edge ?? "centre"}`;
  return (
    <Modal
      className="floating-layer"
      aria-label={label}
      aria-describedby={describedBy}
      initialFocus={initialFocus}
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
