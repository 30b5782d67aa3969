import { EditorContent, useEditor } from "@tiptap/react";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { isSafeLink } from "../../shared/core/links.ts";
import { format } from "../../shared/text/texts.ts";
import { Button } from "../controls/Button.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { useDialog } from "../window/DialogFrame.tsx";
import { cleanEditorMarkup } from "./cleanEditorMarkup.ts";
import { cleanPastedMarkup } from "./cleanPastedMarkup.ts";
import { removeTrailingBreaks } from "./lastBreaks.ts";
import { listLostMarkup } from "./listLostMarkup.ts";
import { normalizeMarkup } from "./normalizeMarkup.ts";
import { RichTextToolbar } from "./RichTextToolbar.tsx";
import { readPlainText } from "./readPlainText.ts";
import { guardChanges, richTextExtensions } from "./richTextExtensions.ts";
import { writePlainText } from "./writePlainText.ts";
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
  const { leave } = useDialog();
  const [original] = useState(content);
  const [known] = useState(() => normalizeMarkup(original));
  const [isAsking, setIsAsking] = useState(false);
  const canLose = useRef(false);
  const mayChange = () => {
    if (!canLose.current) setIsAsking(true);
    return canLose.current;
  };
  const [guard] = useState(() => guardChanges(() => canLose.current, mayChange));
  const editor = useEditor({
    extensions: [...richTextExtensions, guard],
    content: removeTrailingBreaks(known),
    editable: isEditable,
    // The views' own style sheet contains the styles that the editor would add.
    injectCSS: false,
    editorProps: {
      attributes: { "aria-label": texts.CONTENT_TEXT, spellcheck: "true" },
      transformPastedHTML: cleanPastedMarkup,
      clipboardTextParser: readPlainText,
      clipboardTextSerializer: writePlainText,
    },
  });
  const [lost] = useState(() => listLostMarkup(known, editor.getHTML()));
  useEffect(() => {
    canLose.current ||= lost.length === 0;
  }, [lost]);
  const tell = useEffectEvent(onChange);
  useEffect(() => {
    const start = editor.state.doc;
    const report = ({ transaction }: { transaction: { docChanged: boolean } }) => {
      if (!transaction.docChanged) return;
      // If all changes were undone, report the original markup.
      tell(editor.state.doc.eq(start) ? original : cleanEditorMarkup(editor.getHTML()));
    };
    editor.on("update", report);
    return () => void editor.off("update", report);
  }, [editor, original]);

  // The editor only uses its `editable` option at the start.
  useEffect(() => editor.setEditable(isEditable, false), [editor, isEditable]);

  // Closes the dialog, which can't handle Escape itself, because the editor marks this key as handled.
  const leaveByEscape = (event: React.KeyboardEvent) => {
    if (event.key !== "Escape") return;
    event.stopPropagation();
    event.preventDefault();
    leave();
  };
  /**
   * Opens links of the preview in a new tab. Otherwise, the user would leave the page and lose unsaved text.
   */
  const openBeside = (event: React.MouseEvent) => {
    const link = event.target instanceof Element && event.target.closest("a");
    if (isEditable || !link) return;
    event.preventDefault();
    if (isSafeLink(link.href)) window.open(link.href, "_blank", "noopener");
  };
  const allow = () => {
    canLose.current = true;
    setIsAsking(false);
    editor.commands.focus();
  };
  return (
    <div className="rich-text-editor">
      {isEditable && <RichTextToolbar editor={editor} mayChange={mayChange} />}
      {isEditable && isAsking && (
        <div className="rich-text-warning" role="alert">
          <p>{format(texts.MARKUP_WOULD_BE_LOST, lost.join(", "))}</p>
          <Button ui="white-border-grey" text={texts.EDIT_ANYWAY} handler={allow} />
        </div>
      )}
      <EditorContent
        editor={editor}
        className="rich-text-area"
        onKeyDown={leaveByEscape}
        onClickCapture={openBeside}
      />
    </div>
  );
}
