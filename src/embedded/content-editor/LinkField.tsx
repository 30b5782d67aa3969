import type { ChainedCommands, Editor } from "@tiptap/react";
import { type FocusEvent, type MouseEvent, useId, useState } from "react";
import { flushSync } from "react-dom";
import { isSafeLink, trimAddress } from "../../shared/core/links.ts";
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
  const [currentAddress] = useState(() => String(editor.getAttributes("link").href ?? ""));
  const [typed, setTyped] = useState(currentAddress);
  const address = typed === currentAddress ? currentAddress : parseLinkAddress(typed);
  const isInvalid = address === undefined;
  const reasonId = useId();
  /** Removes the field before the focus moves. Otherwise, `handleBlur` would set the link. */
  const close = () => flushSync(onDone);
  const setLink = () => {
    if (isInvalid) return;
    close();
    const hasLinkText = currentAddress !== "" || !editor.state.selection.empty;
    if (address !== currentAddress) setOrRemoveLink(editor.chain(), address, hasLinkText);
  };
  const setLinkAndFocusText = () => {
    if (isInvalid) return;
    setLink();
    editor.view.focus();
  };
  const cancel = () => {
    close();
    editor.view.focus();
  };
  const handleBlur = ({ currentTarget, relatedTarget }: FocusEvent) => {
    // Don't set the link when the user switches to another window, for example to copy the address.
    const isStillFocused = currentTarget.contains(document.activeElement);
    if (!isStillFocused && !currentTarget.contains(relatedTarget)) setLink();
  };
  return (
    <fieldset
      className="rich-text-link"
      aria-label={texts.FORMAT_LINK}
      onBlur={handleBlur}
      onMouseDown={keepFocus}
    >
      <TextBox
        aria-label={texts.LINK_ADDRESS}
        aria-describedby={isInvalid ? reasonId : undefined}
        placeholder="https://"
        inputMode="url"
        autoCapitalize="none"
        autoCorrect="off"
        autoFocus
        value={typed}
        isInvalid={isInvalid}
        onChange={setTyped}
        onKeyDown={(event) => {
          if (event.key !== "Enter" && event.key !== "Escape") return;
          // Otherwise, Enter and Escape would confirm or close the whole dialog.
          event.preventDefault();
          if (event.key === "Enter") setLinkAndFocusText();
          else cancel();
        }}
      />
      <Button ui="blue" text={texts.SET_LINK} disabled={isInvalid} handler={setLinkAndFocusText} />
      <Button ui="grey" text={texts.IDS_BTN_CANCEL_C} handler={cancel} />
      {isInvalid && (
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
function setOrRemoveLink(chain: ChainedCommands, address: string, hasLinkText: boolean): void {
  chain.extendMarkRange("link");
  if (address === "") chain.unsetLink();
  else if (hasLinkText) chain.setLink({ href: address });
  else {
    // No words are selected, so insert the address as the text of the link.
    const marks = [{ type: "link", attrs: { href: address } }];
    chain.insertContent({ type: "text", text: address, marks }).unsetMark("link");
  }
  chain.run();
}

/** Returns undefined if the address is invalid. Adds "https://" if the user has left it out. */
function parseLinkAddress(typed: string): string | undefined {
  const address = trimAddress(typed);
  if (address === "" || isSafeLink(address)) return address;
  const completeAddress = `https://${address}`;
  const isWithoutProtocol = /^[^\s/@:]+(:\d+)?(\/\S*)?$/.test(address);
  return isWithoutProtocol && isSafeLink(completeAddress) ? completeAddress : undefined;
}
