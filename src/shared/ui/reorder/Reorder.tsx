import {
  createContext,
  type DOMAttributes,
  type ReactNode,
  useContext,
  useEffect,
  useRef,
} from "react";
import { giveUpByEscape } from "../input/trackPointer.ts";
import { RowDrag } from "./RowDrag.ts";
import "./reorder.css";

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
  /** A row was let go at another place, both counted among the rows that have a handle. */
  onMove: (from: number, to: number) => void;
  /** A row was let go on the `DropTarget`. */
  onDrop?: (from: number) => void;
  /** False where only the target takes rows. */
  canMove?: boolean;
  /** Rows, each with a `DragHandle` as its child; others stay where they are. */
  children: ReactNode;
};

const HANDLE = ".drag-handle";
const STEPS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 };

interface Held {
  readonly handle: HTMLElement;
  readonly pointerId: number;
  readonly start: Pick<PointerEvent, "clientX" | "clientY">;
}

/** A finger that only rests on a handle moves nothing. */
const SLOP_PX = 4;

/**
 * Rows whose order the user can change: with a finger, the mouse or the arrow keys. Escape puts a held one
 * back.
 */
export function Reorder({ onMove, onDrop, canMove = true, children }: ReorderProps) {
  const list = useRef<HTMLDivElement>(null);
  /** The finger that holds a row, and where it came down. Others count for nothing. */
  const held = useRef<Held>(undefined);
  const drag = useRef<RowDrag>(undefined);
  const handles = () => [...(list.current?.querySelectorAll<HTMLElement>(HANDLE) ?? [])];

  const begin = ({ handle, start }: Held) => {
    const rows = handles().flatMap(({ parentElement }) => parentElement ?? []);
    const scroller = findScroller(list.current);
    const target = list.current?.querySelector<HTMLElement>(".drop-target") ?? null;
    const from = handles().indexOf(handle);
    drag.current = new RowDrag({ rows, from, scroller, target, canMove }, start);
    giveUpByEscape(end, drag.current.ended);
    return drag.current;
  };
  const end = () => {
    const landing = drag.current?.end();
    drag.current = undefined;
    held.current = undefined;
    return landing;
  };
  // The page may go while a row is held.
  useEffect(() => () => void drag.current?.end(), []);
  const letGo = ({ pointerId }: Pick<PointerEvent, "pointerId">) => {
    if (held.current?.pointerId === pointerId) end();
  };

  const reordering: Reordering = {
    onPointerDown({ button, currentTarget, clientX, clientY, pointerId }) {
      // A row that is taken away meanwhile doesn't hear when its finger leaves.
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
    // Of a finger that is taken away at once, Safari tells this alone.
    onPointerCancel: letGo,
    onKeyDown(event) {
      const step = STEPS[event.key];
      if (step === undefined) return;
      // Elsewhere in a row, these keys lead to the next one.
      event.preventDefault();
      event.stopPropagation();
      const from = handles().indexOf(event.currentTarget);
      const next = canMove && handles()[from + step];
      if (!next) {
        // The target lies above the first row.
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

/** What a row is moved by. Its label names the row, and tells its place. */
export function DragHandle({ label }: { label: string }) {
  const reordering = useContext(ReorderContext);
  return (
    <button type="button" className="drag-handle" aria-label={label} {...reordering}>
      ⁞⁞
    </button>
  );
}

/**
 * Stays above the rows while they scroll, and takes one of them: in place of what has the class
 * `drop-slot`.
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
