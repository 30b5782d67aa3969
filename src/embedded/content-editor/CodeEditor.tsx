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
    const { current } = place;
    if (!current) return;
    // The package makes its styles while it runs. Here those of the page don't reach what they are for.
    const root = current.shadowRoot ?? current.attachShadow({ mode: "open" });
    const view = new EditorView({
      parent: root,
      root,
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
