import { html } from "@codemirror/lang-html";
import { EditorState } from "@codemirror/state";
import { basicSetup, EditorView } from "codemirror";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import type { EmbeddedTexts } from "../text/embeddedTexts.ts";
import "./code-editor.css";

type Props = {
  /** The initial text. Later values are ignored. */
  content: string;
  onChange: (content: string) => void;
};

const borderStyle = "1px solid color-mix(in srgb, currentColor 40%, transparent)";

/**
 * Makes the search panel look like the dialog, whose style sheet doesn't apply to the editor's shadow tree.
 */
const editorTheme = EditorView.theme({
  ".cm-panel.cm-search": { padding: "6px", font: "inherit", "& label": { fontSize: "inherit" } },
  ".cm-textfield": {
    padding: "3px 6px",
    border: borderStyle,
    borderRadius: "3px",
    font: "inherit",
  },
  ".cm-button": {
    padding: "3px 10px",
    border: borderStyle,
    borderRadius: "3px",
    background: "none",
    font: "inherit",
    "&:hover, &:active": { background: "color-mix(in srgb, currentColor 10%, transparent)" },
  },
});

/** Edits the markup as source code. */
export function CodeEditor({ content, onChange }: Props) {
  const texts = useEmbeddedTexts();
  const container = useRef<HTMLDivElement>(null);
  const [original] = useState(content);
  const report = useEffectEvent(onChange);
  useEffect(() => {
    const { current } = container;
    if (!current) return;
    // In a shadow tree, the page's styles don't affect the editor.
    const root = current.shadowRoot ?? current.attachShadow({ mode: "open" });
    const initialState = EditorState.create({
      doc: original,
      extensions: [
        basicSetup,
        html(),
        EditorView.lineWrapping,
        editorTheme,
        EditorView.contentAttributes.of({ "aria-label": texts.CONTENT_CODE }),
        EditorState.phrases.of(translatePhrases(texts)),
        EditorView.updateListener.of(({ docChanged, state }) => {
          // If all changes were undone, report the original text, because the editor has changed its line
          // ends.
          if (docChanged) report(state.doc.eq(initialState.doc) ? original : state.doc.toString());
        }),
      ],
    });
    const view = new EditorView({ parent: root, root, state: initialState });
    return () => view.destroy();
  }, [original, texts]);
  return <div ref={container} className="code-editor" />;
}

/** Returns translations of the editor package's texts, by their English originals. */
function translatePhrases(texts: EmbeddedTexts): Readonly<Record<string, string>> {
  return {
    Find: texts.CODE_FIND,
    Replace: texts.CODE_REPLACE_WITH,
    next: texts.CODE_NEXT,
    previous: texts.CODE_PREVIOUS,
    all: texts.ALL,
    "match case": texts.CODE_MATCH_CASE,
    regexp: texts.CODE_REGEXP,
    "by word": texts.CODE_BY_WORD,
    replace: texts.CODE_REPLACE,
    "replace all": texts.CODE_REPLACE_ALL,
    close: texts.IDS_ST_CLOSE_C,
    "current match": texts.CODE_CURRENT_MATCH,
    "on line": texts.CODE_ON_LINE,
    "replaced match on line $": texts.CODE_REPLACED_ONE.replace("{0}", "$"),
    "replaced $ matches": texts.CODE_REPLACED_MANY.replace("{0}", "$"),
    "Go to line": texts.CODE_GO_TO_LINE,
    go: texts.CODE_GO,
    "Fold line": texts.CODE_FOLD,
    "Unfold line": texts.CODE_UNFOLD,
    unfold: texts.CODE_UNFOLD,
    "folded code": texts.CODE_FOLDED,
    "Folded lines": texts.CODE_FOLDED_LINES,
    "Unfolded lines": texts.CODE_UNFOLDED_LINES,
    to: texts.PAGING_TO,
    Completions: texts.CODE_COMPLETIONS,
    "Selection deleted": texts.CODE_DELETED,
    "Control character": texts.CODE_CONTROL_CHARACTER,
    Diagnostics: texts.CODE_PROBLEMS,
    "No diagnostics": texts.CODE_NO_PROBLEMS,
  };
}
