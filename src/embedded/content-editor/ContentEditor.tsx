import { useEffect, useRef, useState } from "react";
import { PlainTextContentView } from "../controls/PlainTextContentView.tsx";
import { lazyView } from "../window/lazyView.tsx";
import "./content-editor.css";

export type ContentMode = "edit" | "view" | "code" | "viewplaintext";

type Props = {
  /** Undefined for an empty widget. */
  initialContent?: string | undefined;
  /** Called with the markup at the start, and after each change. */
  onContentChanged?: ((content: string) => void) | undefined;
  currentMode: ContentMode;
};

// Both editors are large, so they are only loaded when they are needed.
const LazyRichTextEditor = lazyView(() => import("./RichTextEditor.tsx"), "RichTextEditor");
const LazyCodeEditor = lazyView(() => import("./CodeEditor.tsx"), "CodeEditor");

/** Shows the content of a text widget. In the modes "edit" and "code", the user can change it. */
export function ContentEditor({ initialContent = "", onContentChanged, currentMode }: Props) {
  const [content, setContent] = useState(initialContent);
  const lastReported = useRef<string>(undefined);
  useEffect(() => {
    if (lastReported.current === content) return;
    lastReported.current = content;
    onContentChanged?.(content);
  }, [content, onContentChanged]);
  // Report the change at once, because the next key press may close the dialog.
  const changeContent = (next: string) => {
    lastReported.current = next;
    setContent(next);
    onContentChanged?.(next);
  };

  if (currentMode === "viewplaintext") return <PlainTextContentView content={content} />;
  if (currentMode === "code") {
    return <LazyCodeEditor content={content} onChange={changeContent} />;
  }
  if (currentMode !== "edit" && currentMode !== "view") return null;
  const isEditable = currentMode === "edit";
  return <LazyRichTextEditor content={content} isEditable={isEditable} onChange={changeContent} />;
}
