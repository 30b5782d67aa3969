import { observer } from "mobx-react-lite";
import { useRef, useState } from "react";
import type { Layout } from "./Layout.ts";
import { WidgetLauncher } from "./WidgetLauncher.tsx";
import "./widget-launcher-button.css";

/** The list also opens when the user swipes upwards on the button, at least this far. */
const SWIPE_PX = 16;

type Props = { layout: Layout; label: string };

/** The button at the bottom of the page that opens the list of all widgets. */
export const WidgetLauncherButton = observer(function WidgetLauncherButton({
  layout,
  label,
}: Props) {
  const [isOpen, setOpen] = useState(false);
  const startY = useRef<number>(undefined);
  return (
    <>
      <button
        type="button"
        className="widget-launcher-tray"
        data-item-id="widgetLauncherButton"
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => setOpen(true)}
        onPointerDown={(event) => {
          event.currentTarget.setPointerCapture(event.pointerId);
          startY.current = event.clientY;
        }}
        onPointerMove={({ clientY }) => {
          if (startY.current === undefined || startY.current - clientY < SWIPE_PX) return;
          startY.current = undefined;
          setOpen(true);
        }}
        onLostPointerCapture={() => {
          startY.current = undefined;
        }}
      >
        <span className="widget-launcher-handle" />
        {label}
      </button>
      {isOpen && <WidgetLauncher layout={layout} label={label} onClose={() => setOpen(false)} />}
    </>
  );
});
