import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { normalizeInput } from "../../../shared/core/normalizeForSearch.ts";
import { classNames } from "../../../shared/ui/classNames.ts";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { Button } from "../Button.tsx";
import { TextBox } from "../fields/TextBox.tsx";
import type { FolderLayout } from "./FolderBrowser.ts";

type Props = {
  /** Where the field appears: in a panel of its own, or in a card or row of the list. */
  position: "panel" | FolderLayout;
  /** Returns whether the folder has been created. */
  onSubmit: (name: string) => Promise<boolean>;
  onClose: () => void;
};

/** A field for the name of a new folder. It stays open until the folder has been created. */
export function NewFolderField({ position, onSubmit, onClose }: Props) {
  const texts = useEmbeddedTexts();
  const [name, setName] = useState("");
  const [state, setState] = useState<"open" | "waiting" | "failed">("open");
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => element.current?.querySelector("input")?.focus(), []);
  const folderName = normalizeInput(name).trim();
  const canSubmit = folderName !== "" && state !== "waiting";
  const hasFailed = state === "failed";
  const submit = async () => {
    if (!canSubmit) return;
    setState("waiting");
    const isDone = await onSubmit(folderName);
    // The user may have closed this field and opened another one.
    if (!element.current) return;
    if (isDone) onClose();
    else setState("failed");
  };
  // Handles Enter and Escape. Otherwise, they would confirm or close the dialog around the list.
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Enter" && event.key !== "Escape") return;
    event.preventDefault();
    if (event.key === "Escape") onClose();
    else void submit();
  };
  const field = (
    <TextBox
      value={name}
      aria-label={texts.IDS_ST_NAME_2}
      isInvalid={hasFailed}
      onKeyDown={onKeyDown}
      onChange={(text) => {
        setName(text);
        if (hasFailed) setState("open");
      }}
    />
  );
  const button = { className: "submit-new-folder-btn", disabled: !canSubmit, handler: submit };
  if (position === "panel") {
    return (
      <div ref={element} className={classNames("create-directory-panel", hasFailed && "error")}>
        <div className="icon">
          <Icon src="foldergrid.svg" />
        </div>
        <div className="entry-panel">
          <div className="entry-box">{field}</div>
          <Button ui="blue" text={texts.SUBMIT_NEW_FOLDER} {...button} />
        </div>
      </div>
    );
  }
  return (
    <div ref={element} className={position === "card" ? "directory-card" : "directory-list-item"}>
      <div className="node-parts">
        <span className="node-picture">
          <Icon src="foldergrid.svg" className="folder-card-icon" />
        </span>
        <div className="card-details create-directory-details">
          <div className="folder-name-entry-box">{field}</div>
          <Button
            ui="blue"
            label={texts.SUBMIT_NEW_FOLDER}
            icon={<Icon src="check.svg" />}
            {...button}
          />
        </div>
      </div>
    </div>
  );
}
