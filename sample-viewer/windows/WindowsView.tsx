import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import type { Viewer } from "../Viewer.ts";
import { WindowView } from "./WindowView.tsx";
import "./windows.css";

/** Shows the open windows above the dashboard. Only the top window can be used. */
export const WindowsView = observer(function WindowsView({ viewer }: { viewer: Viewer }) {
  const { openWindows, top, handleMaskClick } = viewer.windows;
  useEffect(() => {
    // After a click beside the windows, no element may have the focus. The top window must still react to
    // keys.
    const handleKey = ({ key, target }: KeyboardEvent) => {
      if (!top || target !== document.body) return;
      if (key === "Escape") top.requestClose();
      else top.element?.focus();
    };
    // Pressing beside the windows doesn't move the focus. This also covers the second press of a double
    // click.
    const keepFocus = (event: MouseEvent) => {
      const isInside = event.target instanceof Element && event.target.closest(".viewer-window");
      if (top && !isInside) event.preventDefault();
    };
    document.addEventListener("keydown", handleKey);
    document.addEventListener("mousedown", keepFocus);
    return () => {
      document.removeEventListener("keydown", handleKey);
      document.removeEventListener("mousedown", keepFocus);
    };
  }, [top]);
  if (openWindows.length === 0) return null;
  return (
    <div className="viewer-windows">
      {openWindows.map((window) => (
        <WindowView key={window.id} window={window} viewer={viewer} isOnTop={window === top}>
          {/* Keyboard users close the window with Escape or with its own buttons. */}
          <div
            className="viewer-mask"
            aria-hidden="true"
            onMouseDown={(event) => {
              // The second click of a double click belongs to the button that opened the window.
              if (event.detail === 1) handleMaskClick();
            }}
          />
        </WindowView>
      ))}
    </div>
  );
});
