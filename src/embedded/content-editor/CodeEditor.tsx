import { html } from "@codemirror/lang-html";
import { basicSetup, EditorView } from "codemirror";
import { useEffect, useRef, useState } from "react";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import "./code-editor.css";

type Props = {
  /** What it begins with. From then on, it has a text of its own. */
  content: string;
  onChange: (content: string) => void;
};

/** Edits markup as it is written. */
export function CodeEditor({ content, onChange }: Props) {
  const { CONTENT_CODE: label } = useEmbeddedTexts();
  const place = useRef<HTMLDivElement>(null);
  const [original] = useState(content);
  useEffect(() => {
    if (!place.current) return;
    const view = new EditorView({
      parent: place.current,
      doc: original,
      extensions: [
        basicSetup,
        html(),
        EditorView.lineWrapping,
        EditorView.contentAttributes.of({ "aria-label": label }),
        EditorView.updateListener.of(({ docChanged, state }) => {
          if (docChanged) onChange(state.doc.toString());
        }),
      ],
    });
    return () => view.destroy();
  }, [original, onChange, label]);
  return <div ref={place} className="code-editor" />;
}
