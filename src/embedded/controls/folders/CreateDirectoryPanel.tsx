import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { useEmbeddedTexts } from "../../text/EmbeddedTextsContext.tsx";
import { Button } from "../Button.tsx";
import { TextBox } from "../TextBox.tsx";

type Props = {
  /** Says whether there is such a folder now. */
  onSubmit: (name: string) => Promise<boolean>;
  onClose: () => void;
};

/** Asks for the name of a new folder, until there is one. */
export function CreateDirectoryPanel({ onSubmit, onClose }: Props) {
  const texts = useEmbeddedTexts();
  const [name, setName] = useState("");
  const [hasFailed, setFailed] = useState(false);
  const panel = useRef<HTMLDivElement>(null);
  useEffect(() => panel.current?.querySelector("input")?.focus(), []);
  const wanted = name.trim();
  const submit = async () => {
    if (wanted === "") return;
    const isDone = await onSubmit(wanted);
    if (isDone) onClose();
    else setFailed(true);
  };
  // A dialog around it would take these keys for itself.
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key !== "Enter" && event.key !== "Escape") return;
    event.preventDefault();
    if (event.key === "Escape") onClose();
    else void submit();
  };
  return (
    <div ref={panel} className={classNames("create-directory-panel", hasFailed && "error")}>
      <div className="icon">
        <Icon src="foldergrid.svg" />
      </div>
      <div className="entry-panel">
        <div className="entry-box">
          <TextBox
            value={name}
            aria-label={texts.IDS_ST_NAME_2}
            isInvalid={hasFailed}
            onKeyDown={onKeyDown}
            onChange={(text) => {
              setName(text);
              setFailed(false);
            }}
          />
        </div>
        <Button
          ui="blue"
          className="submit-new-folder-btn"
          text="Create"
          disabled={wanted === ""}
          handler={submit}
        />
      </div>
    </div>
  );
}
