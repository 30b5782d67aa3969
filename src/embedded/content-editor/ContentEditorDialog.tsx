import { useRef, useState } from "react";
import { Select } from "../controls/choices/Select.tsx";
import type { HostWindow } from "../host/hostPage.ts";
import { EditDialog } from "../window/EditDialog.tsx";
import { Exchange } from "../window/Exchange.ts";
import { ContentEditor, type ContentMode } from "./ContentEditor.tsx";

type Props = {
  hostContainer: HostWindow;
  content: string;
  /** Where it gives a promise that is rejected, the window stays open and says why. */
  onSave: (content: string) => unknown;
};

const MODES: readonly { value: ContentMode; label: string }[] = [
  { value: "edit", label: "Edit Text" },
  { value: "code", label: "Edit Code" },
  { value: "view", label: "Preview" },
  { value: "viewplaintext", label: "Plain Text" },
];

/** Edits what a widget of texts shows. */
export function ContentEditorDialog({ hostContainer, content, onSave }: Props) {
  const [exchange] = useState(() => new Exchange());
  const [mode, setMode] = useState<ContentMode>("edit");
  const current = useRef(content);
  return (
    <EditDialog
      exchange={exchange}
      className="content-editor-dialog"
      part="content-editor-dialog"
      title="Edit Content"
      confirmClass="ok-btn"
      cancelClass="cancel-btn"
      onSave={() => exchange.save(async () => onSave(current.current))}
      onClose={() => hostContainer.onCalloutCancel()}
    >
      <Select
        label="Mode"
        width="140px"
        options={MODES}
        value={MODES.find(({ value }) => value === mode)}
        onSelectionChange={({ value }) => setMode(value)}
      />
      <fieldset
        className="content-editor-dialog-editor-container"
        aria-label="Content"
        onKeyDown={(event) => {
          // Nobody means to lose what was written by leaving a list of suggestions.
          if (event.key === "Escape" && current.current !== content) event.preventDefault();
        }}
      >
        <ContentEditor
          initialContent={content}
          currentMode={mode}
          onContentChanged={(changed) => {
            current.current = changed;
          }}
        />
      </fieldset>
    </EditDialog>
  );
}
