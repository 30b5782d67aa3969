import { observer } from "mobx-react-lite";
import { useLayoutEffect, useRef } from "react";
import { classNames } from "./classNames.ts";
import { usePositionBeside } from "./floating/usePositionBeside.ts";
import { Markup } from "./Markup.tsx";
import type { Messages } from "./Messages.ts";
import "./toast.css";

/** Shows the current toast. It is above everything else, including dialogs, and lets taps through. */
export const Toast = observer(function Toast({ messages }: { messages: Messages }) {
  const { currentToast: toast } = messages;
  const layer = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    if (!toast) return;
    const element = layer.current;
    element?.showPopover();
    return () => element?.hidePopover();
  }, [toast]);
  usePositionBeside(layer, toast?.target, "tc-bc");

  // The outer element is always there, because screen readers only announce changes in an existing element.
  return (
    <div role="status">
      {toast && (
        <div
          ref={layer}
          popover="manual"
          className={classNames("orvane-dialog orvane-toast", !toast.target && "toast-at-foot")}
        >
          <Markup text={toast.message} />
        </div>
      )}
    </div>
  );
});
