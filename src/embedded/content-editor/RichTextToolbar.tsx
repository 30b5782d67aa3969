import { type Editor, useEditorState } from "@tiptap/react";
import { type ReactNode, useState } from "react";
import { Icon } from "../../shared/ui/Icon.tsx";
import { Button } from "../controls/Button.tsx";
import { Select } from "../controls/choices/Select.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import type { EmbeddedTexts } from "../text/embeddedTexts.ts";
import { LinkField } from "./LinkField.tsx";

const FONTS = [
  "Open Sans",
  "Arial",
  "Georgia",
  "Impact",
  "Tahoma",
  "Times New Roman",
  "Verdana",
].map((font) => ({ value: font, label: font }));

interface Format {
  readonly name: string;
  readonly label: keyof EmbeddedTexts;
  readonly icon: ReactNode;
  readonly toggle: (editor: Editor) => void;
}

const focusedChain = (editor: Editor) => editor.chain().focus();

const FORMATS: readonly Format[] = [
  {
    name: "bold",
    label: "FORMAT_BOLD",
    icon: <b>B</b>,
    toggle: (on) => focusedChain(on).toggleBold().run(),
  },
  {
    name: "italic",
    label: "FORMAT_ITALIC",
    icon: <i>I</i>,
    toggle: (on) => focusedChain(on).toggleItalic().run(),
  },
  {
    name: "underline",
    label: "FORMAT_UNDERLINE",
    icon: <u>U</u>,
    toggle: (on) => focusedChain(on).toggleUnderline().run(),
  },
  {
    name: "strike",
    label: "FORMAT_STRIKETHROUGH",
    icon: <s>S</s>,
    toggle: (on) => focusedChain(on).toggleStrike().run(),
  },
  {
    name: "bulletList",
    label: "FORMAT_BULLETS",
    icon: "•",
    toggle: (on) => focusedChain(on).toggleBulletList().run(),
  },
  {
    name: "orderedList",
    label: "FORMAT_NUMBERS",
    icon: "1.",
    toggle: (on) => focusedChain(on).toggleOrderedList().run(),
  },
  {
    name: "blockquote",
    label: "FORMAT_QUOTE",
    icon: "”",
    toggle: (on) => focusedChain(on).toggleBlockquote().run(),
  },
];

type Props = {
  editor: Editor;
  /**
   * Returns whether the text may be changed. If a change would lose markup, warns the user and returns false.
   */
  ensureChangeAllowed: () => boolean;
};

export function RichTextToolbar({ editor, ensureChangeAllowed }: Props) {
  const texts = useEmbeddedTexts();
  const [isLinking, setIsLinking] = useState(false);
  const editorState = useEditorState({
    editor,
    selector: ({ editor: at }) => ({
      active: FORMATS.filter(({ name }) => at.isActive(name)).map(({ name }) => name),
      isLink: at.isActive("link"),
      level: Number(at.getAttributes("heading").level ?? 0),
      font: String(at.getAttributes("textStyle").fontFamily ?? ""),
    }),
  });
  const paragraphStyles = [
    { value: 0, label: texts.FORMAT_TEXT },
    { value: 1, label: texts.FORMAT_HEADING_1 },
    { value: 2, label: texts.FORMAT_HEADING_2 },
    { value: 3, label: texts.FORMAT_HEADING_3 },
  ] as const;
  const drawButton = (
    label: string,
    icon: ReactNode,
    isPressed: boolean | undefined,
    press: () => void,
  ) => (
    <Button
      key={label}
      ui="segmented-button-grey"
      className="rich-text-format"
      label={label}
      isPressed={isPressed}
      isRepeatable
      handler={press}
    >
      {icon}
    </Button>
  );
  return (
    <div className="rich-text-head">
      <div
        className="rich-text-toolbar"
        role="toolbar"
        aria-label={texts.FORMAT_TOOLS}
        inert={isLinking}
      >
        <Select
          label={texts.FORMAT_FONT}
          width="140px"
          placeholder={texts.FORMAT_FONT}
          options={FONTS}
          value={
            FONTS.find(({ value }) => value === editorState.font.replaceAll(/["']/g, "")) ?? null
          }
          onSelectionChange={({ value }) => focusedChain(editor).setFontFamily(value).run()}
        />
        <Select
          label={texts.FORMAT_PARAGRAPH}
          width="110px"
          options={paragraphStyles}
          value={paragraphStyles.find(({ value }) => value === editorState.level) ?? null}
          onSelectionChange={({ value }) =>
            value === 0
              ? focusedChain(editor).setParagraph().run()
              : focusedChain(editor).setHeading({ level: value }).run()
          }
        />
        {FORMATS.map(({ name, label, icon, toggle }) =>
          drawButton(texts[label], icon, editorState.active.includes(name), () => toggle(editor)),
        )}
        {drawButton(texts.FORMAT_LINK, <Icon src="link.svg" />, editorState.isLink, () =>
          setIsLinking(ensureChangeAllowed()),
        )}
        {drawButton(texts.FORMAT_UNDO, "↶", undefined, () => focusedChain(editor).undo().run())}
        {drawButton(texts.FORMAT_REDO, "↷", undefined, () => focusedChain(editor).redo().run())}
      </div>
      {isLinking && <LinkField editor={editor} onDone={() => setIsLinking(false)} />}
    </div>
  );
}
