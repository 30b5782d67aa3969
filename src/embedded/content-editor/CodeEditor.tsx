import { html } from "@codemirror/lang-html";
import { basicSetup, EditorView } from "codemirror";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import "./code-editor.css";

type Props = {
  /** What it begins with. From then on, it has a text of its own. */
  content: string;
  onChange: (content: string) => void;
};

const line = "1px solid color-mix(in srgb, currentColor 40%, transparent)";

/** Its search looks like the dialog around it. No style sheet reaches it, only what is inherited. */
const looks = EditorView.theme({
  ".cm-panel.cm-search": { padding: "6px", font: "inherit", "& label": { fontSize: "inherit" } },
  ".cm-textfield": { padding: "3px 6px", border: line, borderRadius: "3px", font: "inherit" },
  ".cm-button": {
    padding: "3px 10px",
    border: line,
    borderRadius: "3px",
    background: "none",
    font: "inherit",
    "&:hover, &:active": { background: "color-mix(in srgb, currentColor 10%, transparent)" },
  },
});

/** Edits markup as it is written. */
export function CodeEditor({ content, onChange }: Props) {
  const { CONTENT_CODE: label } = useEmbeddedTexts();
  const place = useRef<HTMLDivElement>(null);
  const [original] = useState(content);
  const report = useEffectEvent(onChange);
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
        looks,
        EditorView.contentAttributes.of({ "aria-label": label }),
        EditorView.updateListener.of(({ docChanged, state }) => {
          if (docChanged) report(state.doc.toString());
        }),
      ],
    });
    return () => view.destroy();
  }, [original, label]);
  return <div ref={place} className="code-editor" />;
}
