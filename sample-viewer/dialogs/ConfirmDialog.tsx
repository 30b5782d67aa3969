import type { HostDialogProps } from "./HostDialogProps.ts";
import { PlainWindow } from "./PlainWindow.tsx";

/** A question that is answered with OK, or not at all. */
export function ConfirmDialog({ window, configuration }: HostDialogProps) {
  const { message, answer } = configuration;
  return (
    <PlainWindow
      title="Please confirm"
      window={window}
      applyText="OK"
      onApply={() => typeof answer === "function" && answer("ok")}
    >
      <p>{String(message)}</p>
    </PlainWindow>
  );
}
