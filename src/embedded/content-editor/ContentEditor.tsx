import { useEffect, useRef, useState } from "react";
import { PlainTextContentView } from "../controls/PlainTextContentView.tsx";
import { later } from "../window/later.tsx";
import "./content-editor.css";

export type ContentMode = "edit" | "view" | "code" | "viewplaintext";

type Props = {
  /** Absent for a widget that is still empty. */
  initialContent?: string | undefined;
  /** Gets the markup at the start, and after each change. */
  onContentChanged?: ((content: string) => void) | undefined;
  currentMode: ContentMode;
};

// They are large, and come when somebody wants them.
const TextEditor = later(() => import("./RichTextEditor.tsx"), "RichTextEditor");
const MarkupEditor = later(() => import("./CodeEditor.tsx"), "CodeEditor");

/** Shows the content of a widget in one of four ways, in two of which it can be changed. */
export function ContentEditor({ initialContent = "", onContentChanged, currentMode }: Props) {
  const [content, setContent] = useState(initialContent);
  const reported = useRef<string>(undefined);
  useEffect(() => {
    if (reported.current === content) return;
    reported.current = content;
    onContentChanged?.(content);
  }, [content, onContentChanged]);
  // At once, as the next key may leave the dialog around it.
  const change = (next: string) => {
    reported.current = next;
    setContent(next);
    onContentChanged?.(next);
  };

  if (currentMode === "viewplaintext") return <PlainTextContentView content={content} />;
  if (currentMode === "code") {
    return <MarkupEditor content={content} onChange={change} />;
  }
  if (currentMode !== "edit" && currentMode !== "view") return null;
  const isEditable = currentMode === "edit";
  return <TextEditor content={content} isEditable={isEditable} onChange={change} />;
}
