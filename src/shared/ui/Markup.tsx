import { createElement, Fragment, type ReactNode } from "react";
import { isSafeLink, toUrl } from "../core/links.ts";
import { classNames } from "./classNames.ts";
import { Picture } from "./Picture.tsx";
import { keepPlainBrackets } from "./plainBrackets.ts";
import { hasColours, type Look, lookOf, lookOfPicture } from "./writtenLook.ts";
import "./rich-text.css";

const MESSAGE_TAGS = ["a", "b", "br", "em", "i", "li", "ol", "p", "strong", "ul"];
const TABLE_TAGS = ["table", "thead", "tbody", "tfoot", "tr"];
const HEADING_TAGS = ["h1", "h2", "h3", "h4", "h5", "h6"];
const RICH_TEXT_TAGS = new Set([
  ...MESSAGE_TAGS,
  ...TABLE_TAGS,
  ...HEADING_TAGS,
  "blockquote",
  "caption",
  "center",
  "code",
  "del",
  "div",
  "font",
  "hr",
  "ins",
  "mark",
  "pre",
  "s",
  "small",
  "span",
  "strike",
  "sub",
  "sup",
  "td",
  "th",
  "u",
]);
const UNREADABLE_TAGS = new Set(["script", "style", "iframe", "noscript", "noembed", "noframes"]);

/** What begins no tag of a message, such as a name in angle brackets or a comparison. */
const PLAIN_BRACKET = new RegExp(
  `<(?!/?(?:${MESSAGE_TAGS.join("|")})(?:\\s+[\\w-]+\\s*=\\s*(?:"[^"]*"|'[^']*'|[^\\s"'>]+))*\\s*/?>)`,
  "gi",
);

/** It parts an address that somebody has typed: "&region=" has nothing to do with "&reg;". */
const ADDRESS_SIGN = /&(?=\w+=)/g;

type Props = {
  text: string;
  /**
   * Makes it a rich text, such as people write with an editor: where its links and pictures begin
   * that name no server. Without this it is a message, with a few tags among what is shown as it
   * stands.
   */
  richTextBase?: string;
};

/**
 * Shows markup of a server. It is read into a document that runs and loads nothing, and drawn anew
 * from the elements that we know; of all others only the text remains.
 */
export function Markup({ text, richTextBase }: Props) {
  if (richTextBase !== undefined) {
    const content = parse(keepPlainBrackets(text));
    return (
      <div className={classNames("rich-text", hasColours(content) && "paper")}>
        {drawAll(content, `${richTextBase}/`)}
      </div>
    );
  }
  return /[<&]/.test(text) ? drawAll(parse(text.replace(PLAIN_BRACKET, "&lt;"))) : text;
}

function parse(text: string): Element {
  const markup = text.replace(ADDRESS_SIGN, "&amp;");
  return new DOMParser().parseFromString(markup, "text/html").body;
}

/** Only a rich text has a base. */
function drawAll(parent: Node, base?: string): ReactNode {
  const content = [...parent.childNodes].map((node) => draw(node, base));
  return createElement(Fragment, null, ...content);
}

function draw(node: Node, base?: string): ReactNode {
  if (node.nodeType === Node.TEXT_NODE) return isBetweenCells(node) ? null : node.nodeValue;
  if (!(node instanceof Element) || UNREADABLE_TAGS.has(node.localName)) return null;
  if (node.localName === "br" || node.localName === "hr") return createElement(node.localName);
  if (node.localName === "img") return base === undefined ? null : drawImage(node, base);
  const content = drawAll(node, base);
  const look = base === undefined ? {} : lookOf(node);
  if (node.localName === "a") return drawLink(node, look, content, base);
  if (!RICH_TEXT_TAGS.has(node.localName)) return content;
  return createElement(node.localName, { ...look, ...spansOf(node) }, content);
}

function drawLink(link: Element, look: Look, content: ReactNode, base?: string): ReactNode {
  const address = link.getAttribute("href") ?? "";
  // A place in this text has no address of its own.
  if (address === "" || address.startsWith("#")) return content;
  const href = toUrl(address, base)?.href;
  if (!href || !isSafeLink(href)) return content;
  return (
    <a {...look} href={href} target="_blank" rel="noopener noreferrer">
      {content}
    </a>
  );
}

function drawImage(image: Element, base: string): ReactNode {
  const address = image.getAttribute("src") ?? "";
  const href = toUrl(address, base)?.href;
  if (address === "" || !href) return null;
  // People paste pictures, and kept copies hold them whole. Nothing runs in a picture.
  const isShown = href.startsWith("data:image/") || isSafeLink(href);
  if (!isShown) return null;
  const alt = image.getAttribute("alt") ?? "";
  return <Picture {...lookOfPicture(image)} src={href} alt={alt} standIn={alt} />;
}

/** Line breaks in the source of a table are no content of it. */
function isBetweenCells({ nodeValue, parentNode }: Node): boolean {
  const isInTable = parentNode instanceof Element && TABLE_TAGS.includes(parentNode.localName);
  return isInTable && nodeValue?.trim() === "";
}

function spansOf(element: Element): { colSpan?: number; rowSpan?: number } {
  if (!(element instanceof HTMLTableCellElement)) return {};
  const { colSpan, rowSpan } = element;
  return { ...(colSpan > 1 && { colSpan }), ...(rowSpan > 1 && { rowSpan }) };
}
