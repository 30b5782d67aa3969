import { observer } from "mobx-react-lite";
import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { preserveFocusVisibility } from "../../src/shared/ui/focus.ts";
import { hostDialogs } from "../dialogs/hostDialogs.tsx";
import { MissingDialog } from "../dialogs/MissingDialog.tsx";
import { EmbeddedView } from "../EmbeddedView.tsx";
import type { Viewer } from "../Viewer.ts";
import { alignWindow, type Box, moveIntoArea } from "./alignWindow.ts";
import type { ViewerWindow } from "./ViewerWindow.ts";

type Props = { window: ViewerWindow; viewer: Viewer; isOnTop: boolean; children: ReactNode };

/** Shows a window with its content. The window lies above the mask, which is passed as `children`. */
export const WindowView = observer(function WindowView(props: Props) {
  const { window, viewer, isOnTop, children } = props;
  const { className = "", width = 420, height } = window.settings;
  // The window may become higher than the dialog has requested, because an error message may need more room.
  // On a small page, it is lower.
  const minHeight = height && `min(${height}px, 100% - 16px)`;
  const { ref, place, drag } = useWindowPosition(window);
  useLayoutEffect(() => preserveFocusVisibility(() => ref.current?.focus()), [ref]);
  useContentLabel(ref);
  const closeByKey = (event: KeyboardEvent) => {
    // Lists and fields in the window handle the key first.
    if (event.key === "Escape" && !event.defaultPrevented) window.requestClose();
  };
  return (
    <>
      {isOnTop && children}
      <div
        ref={ref}
        role="dialog"
        tabIndex={-1}
        className={`viewer-window ${className}`}
        inert={!isOnTop}
        data-resizable={window.settings.isResizable || undefined}
        style={{ width, minHeight, left: place?.left, top: place?.top }}
        onPointerDown={drag}
        onKeyDown={closeByKey}
      >
        <Content window={window} viewer={viewer} />
      </div>
    </>
  );
});

function Content({ window, viewer }: Pick<Props, "window" | "viewer">) {
  const { content } = window;
  if ("drawView" in content) {
    return <EmbeddedView view={content.drawView(window)} viewer={viewer} />;
  }
  const { dialog } = content;
  const Dialog = hostDialogs[dialog.type] ?? MissingDialog;
  return <Dialog window={window} viewer={viewer} configuration={dialog} />;
}

/** Copies the label of the content to the window. The content may appear later. */
function useContentLabel(ref: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const copyLabel = () => {
      const labelled = element.querySelector(":is(section, form)[aria-label]:not(.embedded-part)");
      const label = labelled?.ariaLabel ?? null;
      if (element.ariaLabel !== label) element.ariaLabel = label;
    };
    const observer = new MutationObserver(copyLabel);
    observer.observe(element, { childList: true, subtree: true, attributeFilter: ["aria-label"] });
    copyLabel();
    return () => observer.disconnect();
  }, [ref]);
}

/**
 * Returns the position of the window. It stays where it was opened until the user drags it by its title bar.
 */
function useWindowPosition(window: ViewerWindow) {
  const ref = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<Box>();
  const isDragged = useRef(false);
  const { beside, alignment } = window.position;
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    window.element = element;
    const updatePosition = () => {
      const area = measureArea(element);
      const windowBox = toAreaBox(area, element.getBoundingClientRect());
      if (isDragged.current) return setPlace(moveIntoArea(windowBox, area.box));
      const neighbour = beside ? toAreaBox(area, beside.getBoundingClientRect()) : area.box;
      setPlace(alignWindow(windowBox, neighbour, alignment, area.box));
    };
    // The size can still change while the content is loading.
    const observer = new ResizeObserver(updatePosition);
    observer.observe(element);
    // The observer only reacts after the first frame, in which the window would be in the wrong position.
    updatePosition();
    addEventListener("resize", updatePosition);
    return () => {
      observer.disconnect();
      removeEventListener("resize", updatePosition);
    };
  }, [window, beside, alignment]);

  const drag = (event: React.PointerEvent<HTMLElement>) => {
    const { target, currentTarget: element } = event;
    if (!(target instanceof Element) || !target.closest(".drag-delegate") || event.button !== 0)
      return;
    if (target.closest("button, input, a")) return;
    isDragged.current = true;
    const start = toAreaBox(measureArea(element), element.getBoundingClientRect());
    const end = new AbortController();
    const { signal } = end;
    const move = ({ clientX, clientY }: PointerEvent) => {
      const left = start.left + clientX - event.clientX;
      const top = start.top + clientY - event.clientY;
      setPlace(moveIntoArea({ ...start, left, top }, measureArea(element).box));
    };
    element.setPointerCapture(event.pointerId);
    element.addEventListener("pointermove", move, { signal });
    for (const name of ["pointerup", "pointercancel"] as const) {
      element.addEventListener(name, () => end.abort(), { signal });
    }
  };
  return { ref, place, drag };
}

/**
 * Returns the visible area for windows, and where it begins on the screen. Parts that are scrolled out of
 * view don't count.
 */
function measureArea(element: HTMLElement) {
  const { left, right, top, height } =
    element.parentElement?.getBoundingClientRect() ?? new DOMRect();
  const start = Math.max(left, 0);
  const width = Math.min(right, innerWidth) - start;
  return { left, top, box: { left: start - left, top: 0, width, height } };
}

function toAreaBox(area: { left: number; top: number }, rect: DOMRect): Box {
  const { left, top, width, height } = rect;
  return { left: left - area.left, top: top - area.top, width, height };
}
