import { useState } from "react";
import { isObject, toObject } from "../../../src/shared/core/json.ts";
import type { HostDialogProps } from "../HostDialogProps.ts";
import { PlainWindow } from "../PlainWindow.tsx";
import { useSubmission } from "../useSubmission.ts";
import { describeMembers, isFilterItem } from "./FilterItem.ts";

/** Saves a collection that the server has merged from others. */
export function SaveCollectionDialog({ window, viewer, configuration }: HostDialogProps) {
  const { merged } = configuration;
  const [name, setName] = useState("");
  const { isWaiting, message, submit } = useSubmission(viewer.server);
  if (!isObject(merged) || !isFilterItem(merged)) {
    return (
      <PlainWindow title="Save Collection" window={window}>
        <p>The server has made no collection out of these.</p>
      </PlainWindow>
    );
  }
  const { keyId, dimId, members, isExclude } = merged;

  const save = (isReplace: boolean) => {
    const collectionName = name.trim();
    const keyDimension = { keyId, dimId };
    const body = { collectionName, keyDimension, selections: members, isExclude, isReplace };
    return submit(async () => {
      finish(toObject(await viewer.server.fetchData("api/collections", { body })));
      return undefined;
    });
  };
  const finish = ({ alreadyExists, message }: Readonly<Record<string, unknown>>) => {
    const { openWindows } = viewer.windows;
    const isOpen = openWindows.includes(window);
    if (alreadyExists !== true) {
      viewer.messages.showInfo(`Saved: ${name}`);
      // Also closes the windows from which this one was opened.
      if (isOpen) openWindows[0]?.close();
    } else if (isOpen) {
      window.addDialog({ type: "confirm", message, answer: () => void save(true) });
    }
  };
  return (
    <PlainWindow
      title="Save Collection"
      window={window}
      draft={name}
      message={message}
      applyText="Save"
      isDisabled={isWaiting || name.trim() === ""}
      staysOpen
      onApply={() => void save(false)}
    >
      <label className="viewer-field">
        Name
        <input value={name} onChange={({ target }) => setName(target.value)} />
      </label>
      <p>{describeMembers(merged)}</p>
    </PlainWindow>
  );
}
