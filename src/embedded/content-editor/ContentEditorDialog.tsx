import { useRef, useState } from "react";
import { Select } from "../controls/choices/Select.tsx";
import { toOptions } from "../controls/choices/toOptions.ts";
import type { HostWindow } from "../host/hostPage.ts";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { DialogExchange } from "../window/DialogExchange.ts";
import { EditDialog } from "../window/EditDialog.tsx";
import { ContentEditor, type ContentMode } from "./ContentEditor.tsx";
import { embedBlobImages } from "./imageToDataUrl.ts";

type Props = {
  hostContainer: HostWindow;
  content?: string;
  /** May return a promise. If that rejects, the dialog stays open and shows the reason. */
  onSave: (content: string) => unknown;
};

export function ContentEditorDialog({ hostContainer, content = "", onSave }: Props) {
  const texts = useEmbeddedTexts();
  const [exchange] = useState(() => new DialogExchange());
  const [mode, setMode] = useState<ContentMode>("edit");
  const [editedContent, setEditedContent] = useState(content);
  const editor = useRef<HTMLFieldSetElement>(null);
  /** An invalid link address would be lost. If there is one, focuses its field and returns true. */
  const focusInvalidField = () => {
    const invalidField = editor.current?.querySelector<HTMLElement>("[aria-invalid=true]");
    invalidField?.focus();
    return invalidField != null;
  };
  const save = async () =>
    !focusInvalidField() && exchange.save(async () => onSave(await embedBlobImages(editedContent)));
  const modes = toOptions<ContentMode>(texts, {
    edit: "EDIT_CONTENT_TEXT",
    code: "EDIT_CONTENT_CODE",
    view: "CONTENT_PREVIEW",
    viewplaintext: "CONTENT_PLAIN_TEXT",
  });
  return (
    <EditDialog
      exchange={exchange}
      className="content-editor-dialog"
      classPrefix="content-editor-dialog"
      title={texts.EDIT_CONTENT}
      saveClassName="ok-btn"
      cancelClassName="cancel-btn"
      draft={editedContent}
      onSave={save}
      onClose={() => hostContainer.onCalloutCancel()}
    >
      <Select
        label={texts.CONTENT_MODE}
        width="140px"
        options={modes}
        value={modes.find(({ value }) => value === mode)}
        onSelectionChange={({ value }) => focusInvalidField() || setMode(value)}
      />
      <fieldset
        ref={editor}
        className="content-editor-dialog-editor-container"
        aria-label={texts.WIDGET_CONTENT}
      >
        <ContentEditor
          initialContent={content}
          currentMode={mode}
          onContentChanged={setEditedContent}
        />
      </fieldset>
    </EditDialog>
  );
}
