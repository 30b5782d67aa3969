import type { HostDialogProps } from "./hostDialogs.tsx";
import { PlainWindow } from "./PlainWindow.tsx";

/** Members to choose from. */
export function MembersDialog({ window }: HostDialogProps) {
  return (
    <PlainWindow title="Members" window={window}>
      <p>Nothing to choose from.</p>
    </PlainWindow>
  );
}
