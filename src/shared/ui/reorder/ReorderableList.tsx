import {
  createContext,
  type DOMAttributes,
  type ReactNode,
  useContext,
  useEffect,
  useRef,
} from "react";
import { cancelOnEscape } from "../input/dragWithPointer.ts";
import { RowDrag } from "./RowDrag.ts";
import "./reorderable-list.css";

type HandleListeners = Required<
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

const ReorderContext = createContext<HandleListeners | undefined>(undefined);

type ReorderProps = {
  /** Called when the user has moved a row. Both positions only count rows with a handle. */
  onMove: (from: number, to: number) => void;
  /** Called when the user has dropped a row on the `DropTarget`. */
  onDrop?: (from: number) => void;
  /** With false, rows can only be dropped on the `DropTarget`. */
  canReorder?: boolean;
  /** The rows. Those that can be moved have a `DragHandle` as their child. */
  children: ReactNode;
};

const HANDLE_SELECTOR = ".drag-handle";
const KEY_STEPS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 };

interface HeldRow {
  readonly handle: HTMLElement;
  readonly pointerId: number;
  readonly start: Pick<PointerEvent, "clientX" | "clientY">;
}

/** Smaller movements are ignored, because the finger may only rest on the handle. */
const MIN_DRAG_PX = 4;

/** Rows whose order the user can change with a finger, the mouse or the arrow keys. Escape cancels a drag. */
export function ReorderableList({ onMove, onDrop, canReorder = true, children }: ReorderProps) {
  const list = useRef<HTMLDivElement>(null);
  /** The finger that holds a row, and where it touched the screen. Other fingers are ignored. */
  const heldRow = useRef<HeldRow>(undefined);
  const drag = useRef<RowDrag>(undefined);
  const listHandles = () => [
    ...(list.current?.querySelectorAll<HTMLElement>(HANDLE_SELECTOR) ?? []),
  ];

  const startDrag = ({ handle, start }: HeldRow) => {
    const rows = listHandles().flatMap(({ parentElement }) => parentElement ?? []);
    const scroller = findScroller(list.current);
    const target = list.current?.querySelector<HTMLElement>(".drop-target") ?? null;
    const from = listHandles().indexOf(handle);
    drag.current = new RowDrag({ rows, from, scroller, target, canReorder }, start);
    cancelOnEscape(endDrag, drag.current.ended);
    return drag.current;
  };
  const endDrag = () => {
    const destination = drag.current?.end();
    drag.current = undefined;
    heldRow.current = undefined;
    return destination;
  };
  // End the drag if the list disappears, for example because the user closes the page.
  useEffect(() => () => void drag.current?.end(), []);
  const releaseRow = ({ pointerId }: Pick<PointerEvent, "pointerId">) => {
    if (heldRow.current?.pointerId === pointerId) endDrag();
  };

  const listeners: HandleListeners = {
    onPointerDown({ button, currentTarget, clientX, clientY, pointerId }) {
      // If the held row was removed, it got no event when the finger was lifted. A new drag may then start.
      if (button !== 0 || heldRow.current?.handle.isConnected) return;
      endDrag();
      currentTarget.setPointerCapture(pointerId);
      heldRow.current = { handle: currentTarget, pointerId, start: { clientX, clientY } };
    },
    onPointerMove({ clientX, clientY, pointerId }) {
      if (heldRow.current?.pointerId !== pointerId) return;
      if (!drag.current && Math.abs(clientY - heldRow.current.start.clientY) < MIN_DRAG_PX) return;
      const row = drag.current ?? startDrag(heldRow.current);
      row.moveTo({ clientX, clientY });
    },
    onPointerUp({ currentTarget, pointerId }) {
      if (heldRow.current?.pointerId !== pointerId) return;
      const from = listHandles().indexOf(currentTarget);
      const dropDestination = endDrag();
      if (dropDestination === "target") onDrop?.(from);
      else if (dropDestination !== undefined && canReorder) onMove(from, dropDestination);
    },
    onLostPointerCapture: releaseRow,
    // If the browser uses the touch itself, for example to scroll, Safari fires only this event.
    onPointerCancel: releaseRow,
    onKeyDown(event) {
      const step = KEY_STEPS[event.key];
      if (step === undefined) return;
      // Otherwise, the list would also move the focus to the next row.
      event.preventDefault();
      event.stopPropagation();
      const from = listHandles().indexOf(event.currentTarget);
      const next = canReorder && listHandles()[from + step];
      if (!next) {
        // The `DropTarget` is above the first row, so the up arrow leads there.
        if (step < 0) onDrop?.(from);
        return;
      }
      onMove(from, from + step);
      next.focus();
    },
  };
  return (
    <ReorderContext value={listeners}>
      <div ref={list}>{children}</div>
    </ReorderContext>
  );
}

/** The part by which a row can be moved. Its label should contain the name and position of the row. */
export function DragHandle({ label }: { label: string }) {
  const listeners = useContext(ReorderContext);
  return (
    <button type="button" className="drag-handle" aria-label={label} {...listeners}>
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
  let ancestor = element;
  while (ancestor && !/auto|scroll/.test(getComputedStyle(ancestor).overflowY)) {
    ancestor = ancestor.parentElement;
  }
  return ancestor ?? document.documentElement;
}
