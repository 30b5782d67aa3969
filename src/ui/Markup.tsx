import { createElement, Fragment, type ReactNode } from "react";
import { isSafeLink } from "../core/links.ts";

const shownTags = new Set(["b", "br", "em", "i", "li", "ol", "p", "strong", "ul"]);
const unreadableTags = new Set(["script", "style", "iframe", "noscript", "noembed", "noframes"]);

/**
 * Shows simple markup of a server. It is read into a document that runs and loads nothing, and
 * drawn anew from the few elements that we know; of all others only the text remains.
 */
export function Markup({ text }: { text: string }) {
  if (!/[<&]/.test(text)) return text;
  return draw(new DOMParser().parseFromString(text, "text/html").body);
}

function draw(node: Node): ReactNode {
  if (node.nodeType === Node.TEXT_NODE) return node.nodeValue;
  if (!(node instanceof Element) || unreadableTags.has(node.localName)) return null;
  const content = [...node.childNodes].map(draw);
  if (shownTags.has(node.localName)) return createElement(node.localName, null, ...content);
  const address = node.localName === "a" ? node.getAttribute("href") : null;
  if (address === null || !isSafeLink(address)) return createElement(Fragment, null, ...content);
  return createElement(
    "a",
    { href: address, target: "_blank", rel: "noopener noreferrer" },
    ...content,
  );
}
