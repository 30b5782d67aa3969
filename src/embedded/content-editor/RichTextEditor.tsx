import { EditorContent, useEditor } from "@tiptap/react";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { isSafeLink } from "../../shared/core/links.ts";
import { format } from "../../shared/text/texts.ts";
import { Button } from "../controls/Button.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { useDialog } from "../window/DialogFrame.tsx";
import { cleanPastedMarkup } from "./cleanPastedMarkup.ts";
import { listLostMarkup } from "./listLostMarkup.ts";
import { plainTextToSlice } from "./plainTextToSlice.ts";
import { RichTextToolbar } from "./RichTextToolbar.tsx";
import { createChangeGuard, richTextExtensions } from "./richTextExtensions.ts";
import { sliceToPlainText } from "./sliceToPlainText.ts";
import { toEditorMarkup } from "./toEditorMarkup.ts";
import { toSavedMarkup } from "./toSavedMarkup.ts";
import { removeTrailingBreaks } from "./trailingBreaks.ts";
import "./rich-text-editor.css";

type Props = {
  /** The initial markup. Later values are ignored. */
  content: string;
  isEditable: boolean;
  onChange: (content: string) => void;
};

/**
 * Edits markup as formatted text. Until the user changes something, the markup stays exactly as it was
 * written.
 */
export function RichTextEditor({ content, isEditable, onChange }: Props) {
  const texts = useEmbeddedTexts();
  const { requestClose } = useDialog();
  const [original] = useState(content);
  const [normalized] = useState(() => toEditorMarkup(original));
  const [isWarningShown, setWarningShown] = useState(false);
  const isLossAllowed = useRef(false);
  const ensureChangeAllowed = () => {
    if (!isLossAllowed.current) setWarningShown(true);
    return isLossAllowed.current;
  };
  const [changeGuard] = useState(() =>
    createChangeGuard(() => isLossAllowed.current, ensureChangeAllowed),
  );
  const editor = useEditor({
    extensions: [...richTextExtensions, changeGuard],
    content: removeTrailingBreaks(normalized),
    editable: isEditable,
    // The views' own style sheet contains the styles that the editor would add.
    injectCSS: false,
    editorProps: {
      attributes: { "aria-label": texts.CONTENT_TEXT, spellcheck: "true" },
      transformPastedHTML: cleanPastedMarkup,
      clipboardTextParser: plainTextToSlice,
      clipboardTextSerializer: sliceToPlainText,
    },
  });
  const [lostMarkup] = useState(() => listLostMarkup(normalized, editor.getHTML()));
  useEffect(() => {
    isLossAllowed.current ||= lostMarkup.length === 0;
  }, [lostMarkup]);
  const reportChange = useEffectEvent(onChange);
  useEffect(() => {
    const start = editor.state.doc;
    const handleUpdate = ({ transaction }: { transaction: { docChanged: boolean } }) => {
      if (!transaction.docChanged) return;
      // If all changes were undone, report the original markup.
      reportChange(editor.state.doc.eq(start) ? original : toSavedMarkup(editor.getHTML()));
    };
    editor.on("update", handleUpdate);
    return () => void editor.off("update", handleUpdate);
  }, [editor, original]);

  // The editor only uses its `editable` option at the start.
  useEffect(() => editor.setEditable(isEditable, false), [editor, isEditable]);

  // Closes the dialog, which can't handle Escape itself, because the editor marks this key as handled.
  const closeOnEscape = (event: React.KeyboardEvent) => {
    if (event.key !== "Escape") return;
    event.stopPropagation();
    event.preventDefault();
    requestClose();
  };
  /**
   * Opens links of the preview in a new tab. Otherwise, the user would leave the page and lose unsaved text.
   */
  const openLinkInNewTab = (event: React.MouseEvent) => {
    const link = event.target instanceof Element && event.target.closest("a");
    if (isEditable || !link) return;
    event.preventDefault();
    if (isSafeLink(link.href)) window.open(link.href, "_blank", "noopener");
  };
  const allowLoss = () => {
    isLossAllowed.current = true;
    setWarningShown(false);
    editor.commands.focus();
  };
  return (
    <div className="rich-text-editor">
      {isEditable && <RichTextToolbar editor={editor} ensureChangeAllowed={ensureChangeAllowed} />}
      {isEditable && isWarningShown && (
        <div className="rich-text-warning" role="alert">
          <p>{format(texts.MARKUP_WOULD_BE_LOST, lostMarkup.join(", "))}</p>
          <Button ui="white-border-grey" text={texts.EDIT_ANYWAY} handler={allowLoss} />
        </div>
      )}
      <EditorContent
        editor={editor}
        className="rich-text-area"
        onKeyDown={closeOnEscape}
        onClickCapture={openLinkInNewTab}
      />
    </div>
  );
}
