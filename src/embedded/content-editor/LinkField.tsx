import type { ChainedCommands, Editor } from "@tiptap/react";
import { type FocusEvent, type MouseEvent, useId, useState } from "react";
import { flushSync } from "react-dom";
import { bareAddress, isSafeLink } from "../../shared/core/links.ts";
import { Button } from "../controls/Button.tsx";
import { TextBox } from "../controls/fields/TextBox.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";

type Props = { editor: Editor; onDone: () => void };

/**
 * Where the selected words lead. It lies over the tools until its user goes on elsewhere, which sets the
 * link as Enter does. Only Escape and Cancel give up what was typed.
 */
export function LinkField({ editor, onDone }: Props) {
  const texts = useEmbeddedTexts();
  const [present] = useState(() => String(editor.getAttributes("link").href ?? ""));
  const [typed, setTyped] = useState(present);
  const address = typed === present ? present : readAddress(typed);
  const isWrong = address === undefined;
  const reasonId = useId();
  /** First of all, or it would take the loss of the focus for going on elsewhere. */
  const close = () => flushSync(onDone);
  const set = () => {
    if (isWrong) return;
    close();
    const hasWords = present !== "" || !editor.state.selection.empty;
    if (address !== present) link(editor.chain(), address, hasWords);
  };
  const setAndGoBack = () => {
    if (isWrong) return;
    set();
    editor.view.focus();
  };
  const giveUp = () => {
    close();
    editor.view.focus();
  };
  const leave = ({ currentTarget, relatedTarget }: FocusEvent) => {
    // The address may be on its way from another window.
    const isHere = currentTarget.contains(document.activeElement);
    if (!isHere && !currentTarget.contains(relatedTarget)) set();
  };
  return (
    <fieldset
      className="rich-text-link"
      aria-label={texts.FORMAT_LINK}
      onBlur={leave}
      onMouseDown={keepFocus}
    >
      <TextBox
        aria-label={texts.LINK_ADDRESS}
        aria-describedby={isWrong ? reasonId : undefined}
        placeholder="https://"
        inputMode="url"
        autoCapitalize="none"
        autoCorrect="off"
        autoFocus
        value={typed}
        isInvalid={isWrong}
        onChange={setTyped}
        onKeyDown={(event) => {
          if (event.key !== "Enter" && event.key !== "Escape") return;
          // These keys would confirm or close the whole dialog.
          event.preventDefault();
          if (event.key === "Enter") setAndGoBack();
          else giveUp();
        }}
      />
      <Button ui="blue" text={texts.SET_LINK} disabled={isWrong} handler={setAndGoBack} />
      <Button ui="grey" text={texts.IDS_BTN_CANCEL_C} handler={giveUp} />
      {isWrong && (
        <p id={reasonId} className="rich-text-mistake">
          {texts.LINK_ADDRESS_INCOMPLETE}
        </p>
      )}
    </fieldset>
  );
}

/** Whoever presses a button beside the field has not left it. Safari would say so. */
function keepFocus(event: MouseEvent): void {
  if (!(event.target instanceof HTMLInputElement)) event.preventDefault();
}

/** An empty address takes the link away. */
function link(chain: ChainedCommands, address: string, hasWords: boolean): void {
  chain.extendMarkRange("link");
  if (address === "") chain.unsetLink();
  else if (hasWords) chain.setLink({ href: address });
  else {
    // Without any to stand on, nobody would see it.
    const marks = [{ type: "link", attrs: { href: address } }];
    chain.insertContent({ type: "text", text: address, marks }).unsetMark("link");
  }
  chain.run();
}

/** Undefined for what leads nowhere. Most people leave out what browsers add by themselves. */
function readAddress(written: string): string | undefined {
  const address = bareAddress(written);
  if (address === "" || isSafeLink(address)) return address;
  const whole = `https://${address}`;
  const isBare = /^[^\s/@:]+(:\d+)?(\/\S*)?$/.test(address);
  return isBare && isSafeLink(whole) ? whole : undefined;
}
