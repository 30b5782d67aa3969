import { type ComponentType, useCallback, useEffect, useRef, useState } from "react";
import { LoadingMask } from "../controls/LoadingMask.tsx";
import { PlainTextContentView } from "../controls/PlainTextContentView.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import { FailureMessage } from "../window/FailureMessage.tsx";
import "./content-editor.css";

export type ContentMode = "edit" | "view" | "code" | "viewplaintext";

type Props = {
  initialContent: string;
  /** Gets the markup at the start, and after each change. */
  onContentChanged?: ((content: string) => void) | undefined;
  currentMode: ContentMode;
};

interface EditorProps {
  readonly content: string;
  readonly isEditable: boolean;
  readonly onChange: (content: string) => void;
}

const loadRichText = async () => (await import("./RichTextEditor.tsx")).RichTextEditor;
const loadCode = async () => (await import("./CodeEditor.tsx")).CodeEditor;

/** Shows the content of a widget in one of four ways, in two of which it can be changed. */
export function ContentEditor({ initialContent, onContentChanged, currentMode }: Props) {
  const [content, setContent] = useState(initialContent);
  const reported = useRef<string>(undefined);
  useEffect(() => {
    if (reported.current === content) return;
    reported.current = content;
    onContentChanged?.(content);
  }, [content, onContentChanged]);

  if (currentMode === "viewplaintext") return <PlainTextContentView content={content} />;
  if (currentMode === "code") {
    return (
      <LaterEditor key="code" load={loadCode} content={content} isEditable onChange={setContent} />
    );
  }
  if (currentMode !== "edit" && currentMode !== "view") return null;
  const isEditable = currentMode === "edit";
  return (
    <LaterEditor
      key="text"
      load={loadRichText}
      content={content}
      isEditable={isEditable}
      onChange={setContent}
    />
  );
}

type LaterProps = EditorProps & { load: () => Promise<ComponentType<EditorProps>> };

/** The editors are large, and come when somebody wants them. Without a line, that can be repeated. */
function LaterEditor({ load, ...props }: LaterProps) {
  const texts = useEmbeddedTexts();
  const [Loaded, setLoaded] = useState<{ View?: ComponentType<EditorProps>; hasFailed?: boolean }>(
    {},
  );
  const start = useCallback(() => {
    setLoaded({});
    load().then(
      (View) => setLoaded({ View }),
      () => setLoaded({ hasFailed: true }),
    );
  }, [load]);
  useEffect(start, [start]);
  if (Loaded.View) return <Loaded.View {...props} />;
  if (!Loaded.hasFailed) return <LoadingMask isShown />;
  return <FailureMessage message={texts.SERVER_UNABLE_TO_RESPOND} onRetry={start} />;
}
