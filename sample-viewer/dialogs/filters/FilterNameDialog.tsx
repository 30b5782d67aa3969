import { useState } from "react";
import type { HostDialogProps } from "../HostDialogProps.ts";
import { PlainWindow } from "../PlainWindow.tsx";

/** Asks for the name of a new dynamic filter. */
export function FilterNameDialog({ window, configuration }: HostDialogProps) {
  const { answer } = configuration;
  const [name, setName] = useState("");
  return (
    <PlainWindow
      title="Save Dynamic Filter"
      window={window}
      draft={name}
      applyText="Save"
      isDisabled={name.trim() === ""}
      onApply={() => typeof answer === "function" && answer(name.trim())}
    >
      <label className="viewer-field">
        Name
        <input value={name} onChange={({ target }) => setName(target.value)} />
      </label>
    </PlainWindow>
  );
}
