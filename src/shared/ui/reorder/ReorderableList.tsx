import {
  createContext,
  type DOMAttributes,
  type ReactNode,
  useContext,
  useEffect,
  useRef,
} from "react";
import { cancelOnEscape } from "../input/trackPointer.ts";
import { RowDrag } from "./RowDrag.ts";
import "./reorderable-list.css";

type Reordering = Required<
  Pick<
    DOMAttributes<HTMLElement>,
    | "onKeyDown"
    | "onLostPointerCapture"
    | "onPointerCancel"
    | "onPointerDown"
    | "onPointerMove"
    | "onPointerUp"
  >
>;

const ReorderContext = createContext<Reordering | undefined>(undefined);

type ReorderProps = {
  /** Called when the user has moved a row. Both positions only count rows with a handle. */
  onMove: (from: number, to: number) => void;
  /** Called when the user has dropped a row on the `DropTarget`. */
  onDrop?: (from: number) => void;
  /** With false, rows can only be dropped on the `DropTarget`. */
  canMove?: boolean;
  /** The rows. Those that can be moved have a `DragHandle` as their child. */
  children: ReactNode;
};

const HANDLE = ".drag-handle";
const STEPS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 };

interface HeldRow {
  readonly handle: HTMLElement;
  readonly pointerId: number;
  readonly start: Pick<PointerEvent, "clientX" | "clientY">;
}

/** Smaller movements are ignored, because the finger may only rest on the handle. */
const SLOP_PX = 4;

/** Rows whose order the user can change with a finger, the mouse or the arrow keys. Escape cancels a drag. */
export function ReorderableList({ onMove, onDrop, canMove = true, children }: ReorderProps) {
  const list = useRef<HTMLDivElement>(null);
  /** The finger that holds a row, and where it touched the screen. Other fingers are ignored. */
  const held = useRef<HeldRow>(undefined);
  const drag = useRef<RowDrag>(undefined);
  const handles = () => [...(list.current?.querySelectorAll<HTMLElement>(HANDLE) ?? [])];

  const begin = ({ handle, start }: HeldRow) => {
    const rows = handles().flatMap(({ parentElement }) => parentElement ?? []);
    const scroller = findScroller(list.current);
    const target = list.current?.querySelector<HTMLElement>(".drop-target") ?? null;
    const from = handles().indexOf(handle);
    drag.current = new RowDrag({ rows, from, scroller, target, canMove }, start);
    cancelOnEscape(end, drag.current.ended);
    return drag.current;
  };
  const end = () => {
    const landing = drag.current?.end();
    drag.current = undefined;
    held.current = undefined;
    return landing;
  };
  // The page may be closed during a drag.
  useEffect(() => () => void drag.current?.end(), []);
  const letGo = ({ pointerId }: Pick<PointerEvent, "pointerId">) => {
    if (held.current?.pointerId === pointerId) end();
  };

  const reordering: Reordering = {
    onPointerDown({ button, currentTarget, clientX, clientY, pointerId }) {
      // If the held row was removed, it got no event when the finger was lifted. A new drag may then start.
      if (button !== 0 || held.current?.handle.isConnected) return;
      end();
      currentTarget.setPointerCapture(pointerId);
      held.current = { handle: currentTarget, pointerId, start: { clientX, clientY } };
    },
    onPointerMove({ clientX, clientY, pointerId }) {
      if (held.current?.pointerId !== pointerId) return;
      if (!drag.current && Math.abs(clientY - held.current.start.clientY) < SLOP_PX) return;
      const row = drag.current ?? begin(held.current);
      row.moveTo({ clientX, clientY });
    },
    onPointerUp({ currentTarget, pointerId }) {
      if (held.current?.pointerId !== pointerId) return;
      const from = handles().indexOf(currentTarget);
      const landing = end();
      if (landing === "target") onDrop?.(from);
      else if (landing !== undefined && canMove) onMove(from, landing);
    },
    onLostPointerCapture: letGo,
    // If the browser takes over the touch at once, Safari fires only this event.
    onPointerCancel: letGo,
    onKeyDown(event) {
      const step = STEPS[event.key];
      if (step === undefined) return;
      // In other parts of a row, these keys move the focus to the next row.
      event.preventDefault();
      event.stopPropagation();
      const from = handles().indexOf(event.currentTarget);
      const next = canMove && handles()[from + step];
      if (!next) {
        // The `DropTarget` is above the first row.
        if (step < 0) onDrop?.(from);
        return;
      }
      onMove(from, from + step);
      next.focus();
    },
  };
  return (
    <ReorderContext value={reordering}>
      <div ref={list}>{children}</div>
    </ReorderContext>
  );
}

/** The part by which a row can be moved. Its label should contain the name and position of the row. */
export function DragHandle({ label }: { label: string }) {
  const reordering = useContext(ReorderContext);
  return (
    <button type="button" className="drag-handle" aria-label={label} {...reordering}>
      ⁞⁞
    </button>
  );
}

/**
 * An area above the rows on which the user can drop one of them. It doesn't scroll with the rows. The dropped
 * row covers the element with the class `drop-slot`.
 */
export function DropTarget({ children }: { children: ReactNode }) {
  return <div className="drop-target">{children}</div>;
}

function findScroller(element: HTMLElement | null): HTMLElement {
  let above = element;
  while (above && !/auto|scroll/.test(getComputedStyle(above).overflowY)) {
    above = above.parentElement;
  }
  return above ?? document.documentElement;
}
