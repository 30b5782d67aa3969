import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import type { Viewer } from "../Viewer.ts";
import { WindowView } from "./WindowView.tsx";
import "./windows.css";

/** Lies over the dashboard while any window is open. */
export const WindowsView = observer(function WindowsView({ viewer }: { viewer: Viewer }) {
  const { open, top, tapMask } = viewer.windows;
  useEffect(() => {
    // After a click beside the windows, nothing may have the focus.
    const lead = ({ key, target }: KeyboardEvent) => {
      if (!top || target !== document.body) return;
      if (key === "Escape") top.leave();
      else top.element?.focus();
    };
    // A press beside the windows, such as the second of a double click, leaves the focus where it is.
    const hold = (event: MouseEvent) => {
      const isInside = event.target instanceof Element && event.target.closest(".viewer-window");
      if (top && !isInside) event.preventDefault();
    };
    document.addEventListener("keydown", lead);
    document.addEventListener("mousedown", hold);
    return () => {
      document.removeEventListener("keydown", lead);
      document.removeEventListener("mousedown", hold);
    };
  }, [top]);
  if (open.length === 0) return null;
  return (
    <div className="viewer-windows">
      {open.map((window) => (
        <WindowView key={window.id} window={window} viewer={viewer} isOnTop={window === top}>
          {/* The keyboard has Escape and the window's own buttons. */}
          <div
            className="viewer-mask"
            aria-hidden="true"
            onMouseDown={(event) => {
              // The second click of a double one belongs to what has opened it.
              if (event.detail === 1) tapMask();
            }}
          />
        </WindowView>
      ))}
    </div>
  );
});
