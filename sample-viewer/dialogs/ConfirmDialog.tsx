import type { HostDialogProps } from "./HostDialogProps.ts";
import { PlainWindow } from "./PlainWindow.tsx";

/** Asks the user to confirm something. `answer` is only called if the user chooses OK. */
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
