import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import type { Viewer } from "../Viewer.ts";
import { WindowView } from "./WindowView.tsx";
import "./windows.css";

/** Shows the open windows above the dashboard. Only the top window can be used. */
export const WindowsView = observer(function WindowsView({ viewer }: { viewer: Viewer }) {
  const { open, top, tapMask } = viewer.windows;
  useEffect(() => {
    // After a click beside the windows, no element may have the focus. The top window must still react to
    // keys.
    const lead = ({ key, target }: KeyboardEvent) => {
      if (!top || target !== document.body) return;
      if (key === "Escape") top.leave();
      else top.element?.focus();
    };
    // Pressing beside the windows doesn't move the focus. This also covers the second press of a double
    // click.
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
          {/* Keyboard users close the window with Escape or with its own buttons. */}
          <div
            className="viewer-mask"
            aria-hidden="true"
            onMouseDown={(event) => {
              // The second click of a double click belongs to the button that opened the window.
              if (event.detail === 1) tapMask();
            }}
          />
        </WindowView>
      ))}
    </div>
  );
});
