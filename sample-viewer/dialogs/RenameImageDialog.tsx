import { useState } from "react";
import { toObject } from "../../src/shared/core/json.ts";
import type { HostDialogProps } from "./HostDialogProps.ts";
import { PlainWindow } from "./PlainWindow.tsx";

/** Another name for a picture that was uploaded under one that is taken. */
export function RenameImageDialog({ window, viewer, configuration }: HostDialogProps) {
  const { imageNode, onRenamed } = configuration;
  const [name, setName] = useState(String(toObject(imageNode).name ?? ""));
  const rename = async () => {
    const body = { imageNode, newName: name.trim() };
    const answer = await viewer.server.ask("api/media/images/rename", { body });
    if (typeof onRenamed === "function") onRenamed(answer ? [answer] : []);
  };
  return (
    <PlainWindow
      title="Rename Image"
      window={window}
      applyText="Rename"
      isDisabled={name.trim() === ""}
      onApply={() => void rename()}
    >
      <label className="viewer-field">
        There is already an image with this name. Please choose another one.
        <input value={name} onChange={({ target }) => setName(target.value)} />
      </label>
    </PlainWindow>
  );
}
