import { useMemo } from "react";
import "./plain-text.css";

const BLOCKS = "p, div, li, h1, h2, h3, h4, h5, h6, tr, blockquote, pre";

/** Only the words of a text with markup. Nothing in it runs or loads. */
export function PlainTextContentView({ content = "" }: { content?: string | undefined }) {
  const text = useMemo(() => toPlainText(content), [content]);
  return <div className="plain-text-content">{text}</div>;
}

function toPlainText(markup: string): string {
  // A document that is not shown asks for no pictures, and runs no handlers.
  const { body } = new DOMParser().parseFromString(markup, "text/html");
  for (const element of body.querySelectorAll("script, style")) element.remove();
  for (const element of body.querySelectorAll("br")) element.replaceWith("\n");
  for (const element of body.querySelectorAll(BLOCKS)) element.append("\n");
  return body.textContent?.trim() ?? "";
}
