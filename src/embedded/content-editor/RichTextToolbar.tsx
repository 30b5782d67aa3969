import { type Editor, useEditorState } from "@tiptap/react";
import { type ReactNode, useState } from "react";
import { isSafeLink } from "../../shared/core/links.ts";
import { Icon } from "../../shared/ui/Icon.tsx";
import { Button } from "../controls/Button.tsx";
import { Select } from "../controls/choices/Select.tsx";
import { TextBox } from "../controls/fields/TextBox.tsx";

const FONTS = [
  "Open Sans",
  "Arial",
  "Georgia",
  "Impact",
  "Tahoma",
  "Times New Roman",
  "Verdana",
].map((font) => ({ value: font, label: font }));

const BLOCKS = [
  { value: 0, label: "Text" },
  { value: 1, label: "Heading 1" },
  { value: 2, label: "Heading 2" },
  { value: 3, label: "Heading 3" },
] as const;

interface Format {
  readonly name: string;
  readonly label: string;
  readonly sign: ReactNode;
  readonly toggle: (editor: Editor) => void;
}

const start = (editor: Editor) => editor.chain().focus();

const FORMATS: readonly Format[] = [
  { name: "bold", label: "Bold", sign: <b>B</b>, toggle: (on) => start(on).toggleBold().run() },
  {
    name: "italic",
    label: "Italic",
    sign: <i>I</i>,
    toggle: (on) => start(on).toggleItalic().run(),
  },
  {
    name: "underline",
    label: "Underline",
    sign: <u>U</u>,
    toggle: (on) => start(on).toggleUnderline().run(),
  },
  {
    name: "strike",
    label: "Strikethrough",
    sign: <s>S</s>,
    toggle: (on) => start(on).toggleStrike().run(),
  },
  {
    name: "bulletList",
    label: "Bullets",
    sign: "•",
    toggle: (on) => start(on).toggleBulletList().run(),
  },
  {
    name: "orderedList",
    label: "Numbers",
    sign: "1.",
    toggle: (on) => start(on).toggleOrderedList().run(),
  },
  {
    name: "blockquote",
    label: "Quote",
    sign: "”",
    toggle: (on) => start(on).toggleBlockquote().run(),
  },
];

/** What can be done with the selected text. */
export function RichTextToolbar({ editor }: { editor: Editor }) {
  const [isLinking, setIsLinking] = useState(false);
  const now = useEditorState({
    editor,
    selector: ({ editor: at }) => ({
      active: FORMATS.filter(({ name }) => at.isActive(name)).map(({ name }) => name),
      isLink: at.isActive("link"),
      level: Number(at.getAttributes("heading").level ?? 0),
      font: String(at.getAttributes("textStyle").fontFamily ?? ""),
    }),
  });
  const draw = (
    label: string,
    sign: ReactNode,
    isPressed: boolean | undefined,
    press: () => void,
  ) => (
    <Button
      key={label}
      ui="segmented-button-grey"
      className="rich-text-format"
      label={label}
      isPressed={isPressed}
      handler={press}
    >
      {sign}
    </Button>
  );
  return (
    <>
      <div className="rich-text-toolbar" role="toolbar" aria-label="Format">
        <Select
          label="Font"
          width="140px"
          placeholder="Font"
          options={FONTS}
          value={FONTS.find(({ value }) => value === now.font.replaceAll(/["']/g, "")) ?? null}
          onSelectionChange={({ value }) => start(editor).setFontFamily(value).run()}
        />
        <Select
          label="Paragraph"
          width="110px"
          options={BLOCKS}
          value={BLOCKS.find(({ value }) => value === now.level) ?? null}
          onSelectionChange={({ value }) =>
            value === 0
              ? start(editor).setParagraph().run()
              : start(editor).setHeading({ level: value }).run()
          }
        />
        {FORMATS.map(({ name, label, sign, toggle }) =>
          draw(label, sign, now.active.includes(name), () => toggle(editor)),
        )}
        {draw("Link", <Icon src="link.svg" />, now.isLink, () => setIsLinking(!isLinking))}
        {draw("Undo", "↶", undefined, () => start(editor).undo().run())}
        {draw("Redo", "↷", undefined, () => start(editor).redo().run())}
      </div>
      {isLinking && <LinkField editor={editor} onDone={() => setIsLinking(false)} />}
    </>
  );
}

/** Where the selected text leads. An empty address takes the link away. */
function LinkField({ editor, onDone }: { editor: Editor; onDone: () => void }) {
  const [address, setAddress] = useState(String(editor.getAttributes("link").href ?? ""));
  const isValid = address === "" || isSafeLink(address);
  const apply = () => {
    if (!isValid) return;
    const text = start(editor).extendMarkRange("link");
    if (address === "") text.unsetLink().run();
    else text.setLink({ href: address }).run();
    onDone();
  };
  return (
    <div className="rich-text-link">
      <TextBox
        aria-label="Address"
        placeholder="https://"
        autoFocus
        value={address}
        isInvalid={!isValid}
        onChange={setAddress}
        onKeyDown={(event) => {
          if (event.key !== "Enter" && event.key !== "Escape") return;
          // These keys would confirm or close the whole dialog.
          event.preventDefault();
          if (event.key === "Enter") apply();
          else onDone();
        }}
      />
      <Button ui="white-border-grey" text="Set Link" disabled={!isValid} handler={apply} />
    </div>
  );
}
