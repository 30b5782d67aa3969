import { type ChainedCommands, type Editor, useEditorState } from "@tiptap/react";
import { type FocusEvent, type ReactNode, useId, useState } from "react";
import { withoutUnseen } from "../../shared/core/fold.ts";
import { isSafeLink } from "../../shared/core/links.ts";
import { Icon } from "../../shared/ui/Icon.tsx";
import { Button } from "../controls/Button.tsx";
import { Select } from "../controls/choices/Select.tsx";
import { TextBox } from "../controls/fields/TextBox.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";
import type { EmbeddedTexts } from "../text/embeddedTexts.ts";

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
  readonly sign: ReactNode;
  readonly toggle: (editor: Editor) => void;
}

const start = (editor: Editor) => editor.chain().focus();

const FORMATS: readonly Format[] = [
  {
    name: "bold",
    label: "FORMAT_BOLD",
    sign: <b>B</b>,
    toggle: (on) => start(on).toggleBold().run(),
  },
  {
    name: "italic",
    label: "FORMAT_ITALIC",
    sign: <i>I</i>,
    toggle: (on) => start(on).toggleItalic().run(),
  },
  {
    name: "underline",
    label: "FORMAT_UNDERLINE",
    sign: <u>U</u>,
    toggle: (on) => start(on).toggleUnderline().run(),
  },
  {
    name: "strike",
    label: "FORMAT_STRIKETHROUGH",
    sign: <s>S</s>,
    toggle: (on) => start(on).toggleStrike().run(),
  },
  {
    name: "bulletList",
    label: "FORMAT_BULLETS",
    sign: "•",
    toggle: (on) => start(on).toggleBulletList().run(),
  },
  {
    name: "orderedList",
    label: "FORMAT_NUMBERS",
    sign: "1.",
    toggle: (on) => start(on).toggleOrderedList().run(),
  },
  {
    name: "blockquote",
    label: "FORMAT_QUOTE",
    sign: "”",
    toggle: (on) => start(on).toggleBlockquote().run(),
  },
];

/** What can be done with the selected text. */
export function RichTextToolbar({ editor }: { editor: Editor }) {
  const texts = useEmbeddedTexts();
  /** Once it is set, its field stays until the pointer is back here: the text would move under a click. */
  const [link, setLink] = useState<"asked" | "set">();
  const now = useEditorState({
    editor,
    selector: ({ editor: at }) => ({
      active: FORMATS.filter(({ name }) => at.isActive(name)).map(({ name }) => name),
      address: String(at.getAttributes("link").href ?? ""),
      level: Number(at.getAttributes("heading").level ?? 0),
      font: String(at.getAttributes("textStyle").fontFamily ?? ""),
    }),
  });
  const blocks = [
    { value: 0, label: texts.FORMAT_TEXT },
    { value: 1, label: texts.FORMAT_HEADING_1 },
    { value: 2, label: texts.FORMAT_HEADING_2 },
    { value: 3, label: texts.FORMAT_HEADING_3 },
  ] as const;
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
      isRepeatable
      handler={press}
    >
      {sign}
    </Button>
  );
  return (
    <>
      <div
        className="rich-text-toolbar"
        role="toolbar"
        aria-label={texts.FORMAT_TOOLS}
        onPointerEnter={() => link === "set" && editor.isFocused && setLink(undefined)}
      >
        <Select
          label={texts.FORMAT_FONT}
          width="140px"
          placeholder={texts.FORMAT_FONT}
          options={FONTS}
          value={FONTS.find(({ value }) => value === now.font.replaceAll(/["']/g, "")) ?? null}
          onSelectionChange={({ value }) => start(editor).setFontFamily(value).run()}
        />
        <Select
          label={texts.FORMAT_PARAGRAPH}
          width="110px"
          options={blocks}
          value={blocks.find(({ value }) => value === now.level) ?? null}
          onSelectionChange={({ value }) =>
            value === 0
              ? start(editor).setParagraph().run()
              : start(editor).setHeading({ level: value }).run()
          }
        />
        {FORMATS.map(({ name, label, sign, toggle }) =>
          draw(texts[label], sign, now.active.includes(name), () => toggle(editor)),
        )}
        {draw(texts.FORMAT_LINK, <Icon src="link.svg" />, now.address !== "", () =>
          setLink((last) => (last ? undefined : "asked")),
        )}
        {draw(texts.FORMAT_UNDO, "↶", undefined, () => start(editor).undo().run())}
        {draw(texts.FORMAT_REDO, "↷", undefined, () => start(editor).redo().run())}
      </div>
      {link && (
        <LinkField
          editor={editor}
          present={now.address}
          onLeave={() => setLink("set")}
          onDone={() => setLink(undefined)}
        />
      )}
    </>
  );
}

type LinkProps = {
  editor: Editor;
  /** Where the selected text leads. */
  present: string;
  onLeave: () => void;
  onDone: () => void;
};

/** An empty address takes the link away. */
function LinkField({ editor, present, onLeave, onDone }: LinkProps) {
  const texts = useEmbeddedTexts();
  const [typed, setTyped] = useState<string>();
  const address = withoutUnseen(typed ?? present).trim();
  const reasonId = useId();
  const isValid = address === "" || isSafeLink(address);
  // Whoever begins to type is not told what is missing yet.
  const isWrong = !isValid && !"https://".startsWith(address);
  const apply = (chain: ChainedCommands) => {
    const text = chain.extendMarkRange("link");
    if (address === "") text.unsetLink().run();
    else if (present === "" && editor.state.selection.empty) {
      // Without words to stand on, nobody would see it.
      const marks = [{ type: "link", attrs: { href: address } }];
      text.insertContent({ type: "text", text: address, marks }).unsetMark("link").run();
    } else text.setLink({ href: address }).run();
    setTyped(undefined);
  };
  const finish = () => {
    if (!isValid) return;
    apply(start(editor));
    onDone();
  };
  /** Who goes on in the text or presses OK has meant what is typed here. */
  const applyOnLeaving = ({ currentTarget, relatedTarget }: FocusEvent) => {
    // The address may be on its way from another window.
    const isHere = currentTarget.contains(document.activeElement);
    if (!isValid || isHere || currentTarget.contains(relatedTarget)) return;
    if (typed !== undefined) apply(editor.chain());
    onLeave();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears when the focus has left it.
    <div className="rich-text-link" onBlur={applyOnLeaving}>
      <TextBox
        aria-label={texts.LINK_ADDRESS}
        aria-describedby={isWrong ? reasonId : undefined}
        placeholder="https://"
        autoFocus
        value={typed ?? present}
        isInvalid={isWrong}
        onChange={setTyped}
        onKeyDown={(event) => {
          if (event.key !== "Enter" && event.key !== "Escape") return;
          // These keys would confirm or close the whole dialog.
          event.preventDefault();
          if (event.key === "Enter") finish();
          else onDone();
        }}
      />
      <Button ui="white-border-grey" text={texts.SET_LINK} disabled={!isValid} handler={finish} />
      {isWrong && (
        <p id={reasonId} className="rich-text-mistake">
          {texts.LINK_ADDRESS_INCOMPLETE}
        </p>
      )}
    </div>
  );
}
