import type { ChainedCommands, Editor } from "@tiptap/react";
import { type FocusEvent, type MouseEvent, useId, useState } from "react";
import { flushSync } from "react-dom";
import { cleanAddress, isSafeLink } from "../../shared/core/links.ts";
import { Button } from "../controls/Button.tsx";
import { TextBox } from "../controls/fields/TextBox.tsx";
import { useEmbeddedTexts } from "../text/EmbeddedTextsContext.tsx";

type Props = { editor: Editor; onDone: () => void };

/**
 * A field for the address of a link. Enter or a click elsewhere sets the link, and only Escape and Cancel
 * discard it.
 */
export function LinkField({ editor, onDone }: Props) {
  const texts = useEmbeddedTexts();
  const [present] = useState(() => String(editor.getAttributes("link").href ?? ""));
  const [typed, setTyped] = useState(present);
  const address = typed === present ? present : parseLinkAddress(typed);
  const isWrong = address === undefined;
  const reasonId = useId();
  /** Removes the field before the focus moves. Otherwise, `handleBlur` would set the link. */
  const close = () => flushSync(onDone);
  const set = () => {
    if (isWrong) return;
    close();
    const hasWords = present !== "" || !editor.state.selection.empty;
    if (address !== present) applyLink(editor.chain(), address, hasWords);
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
    // The user may switch to another window to copy the address. The field then stays the active element.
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
          // Otherwise, these keys would confirm or close the whole dialog.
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

/**
 * Keeps the focus in the field when one of its buttons is clicked. Otherwise, Safari would report that the
 * user has left the field.
 */
function keepFocus(event: MouseEvent): void {
  if (!(event.target instanceof HTMLInputElement)) event.preventDefault();
}

/** Sets the link, or removes it if the address is empty. */
function applyLink(chain: ChainedCommands, address: string, hasWords: boolean): void {
  chain.extendMarkRange("link");
  if (address === "") chain.unsetLink();
  else if (hasWords) chain.setLink({ href: address });
  else {
    // No words are selected, so insert the address as the text of the link.
    const marks = [{ type: "link", attrs: { href: address } }];
    chain.insertContent({ type: "text", text: address, marks }).unsetMark("link");
  }
  chain.run();
}

/** Returns undefined if the address is invalid. Adds "https://" if the user has left it out. */
function parseLinkAddress(written: string): string | undefined {
  const address = cleanAddress(written);
  if (address === "" || isSafeLink(address)) return address;
  const whole = `https://${address}`;
  const isBare = /^[^\s/@:]+(:\d+)?(\/\S*)?$/.test(address);
  return isBare && isSafeLink(whole) ? whole : undefined;
}
