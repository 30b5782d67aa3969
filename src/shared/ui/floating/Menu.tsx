import type { ReactNode } from "react";
import { FloatingLayer } from "./FloatingLayer.tsx";
import type { Alignment } from "./layerPosition.ts";
import type { Target } from "./usePositionBeside.ts";
import "./menu.css";

type Props = {
  /** The name of the object to which the commands apply. */
  title: string;
  target: Target;
  alignment?: Alignment;
  itemId?: string;
  onClose: () => void;
  /** A `ListRow` for each command. */
  children: ReactNode;
};

export function Menu({ title, target, alignment, itemId, onClose, children }: Props) {
  return (
    <FloatingLayer
      label={title}
      className="menu"
      target={target}
      alignment={alignment}
      itemId={itemId}
      onClose={onClose}
    >
      <h2 className="menu-title">{title}</h2>
      {children}
    </FloatingLayer>
  );
}
