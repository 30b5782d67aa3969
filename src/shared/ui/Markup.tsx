import { createElement, Fragment, type ReactNode } from "react";
import { isSafeLink, toUrl } from "../core/links.ts";
import { classNames } from "./classNames.ts";
import { escapeNonTagBrackets } from "./escapeNonTagBrackets.ts";
import { RemoteImage } from "./RemoteImage.tsx";
import {
  getSafeAttributes,
  getSafeImageAttributes,
  hasOwnColors,
  type SafeAttributes,
} from "./safeAttributes.ts";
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
const REMOVED_TAGS = new Set(["script", "style", "iframe", "noscript", "noembed", "noframes"]);

/** Matches "<" if it doesn't start one of the allowed tags, for example before a name in angle brackets. */
const NON_TAG_BRACKET = new RegExp(
  `<(?!/?(?:${MESSAGE_TAGS.join("|")})(?:\\s+[\\w-]+\\s*=\\s*(?:"[^"]*"|'[^']*'|[^\\s"'>]+))*\\s*/?>)`,
  "gi",
);

/** Matches "&" in an address that a user has typed. Otherwise, "&region=" would be shown as "®ion=". */
const ADDRESS_AMPERSAND = /&(?=\w+=)/g;

type Props = {
  text: string;
  /**
   * The base URL of relative links and images in rich text, which users write with an editor. Without it, the
   * text is a message: a few tags work there, and all others are shown as text.
   */
  richTextBaseUrl?: string;
};

/**
 * Shows markup from the server. Creates only known elements, and shows just the text of all others, so that
 * the markup can't run scripts.
 */
export function Markup({ text, richTextBaseUrl }: Props) {
  if (richTextBaseUrl !== undefined) {
    const content = parseMarkup(escapeNonTagBrackets(text));
    return (
      <div className={classNames("rich-text", hasOwnColors(content) && "paper")}>
        {renderChildren(content, `${richTextBaseUrl}/`)}
      </div>
    );
  }
  return /[<&]/.test(text)
    ? renderChildren(parseMarkup(text.replace(NON_TAG_BRACKET, "&lt;")))
    : text;
}

function parseMarkup(text: string): Element {
  const markup = text.replace(ADDRESS_AMPERSAND, "&amp;");
  return new DOMParser().parseFromString(markup, "text/html").body;
}

/** `baseUrl` is only set for rich text. */
function renderChildren(parent: Node, baseUrl?: string): ReactNode {
  const content = [...parent.childNodes].map((node) => renderNode(node, baseUrl));
  return createElement(Fragment, null, ...content);
}

function renderNode(node: Node, baseUrl?: string): ReactNode {
  if (node.nodeType === Node.TEXT_NODE) return isBetweenCells(node) ? null : node.nodeValue;
  if (!(node instanceof Element) || REMOVED_TAGS.has(node.localName)) return null;
  if (node.localName === "br" || node.localName === "hr") return createElement(node.localName);
  if (node.localName === "img") return baseUrl === undefined ? null : renderImage(node, baseUrl);
  const content = renderChildren(node, baseUrl);
  const attributes = baseUrl === undefined ? {} : getSafeAttributes(node);
  if (node.localName === "a") return renderLink(node, attributes, content, baseUrl);
  if (!RICH_TEXT_TAGS.has(node.localName)) return content;
  return createElement(node.localName, { ...attributes, ...getCellSpans(node) }, content);
}

function renderLink(
  link: Element,
  attributes: SafeAttributes,
  content: ReactNode,
  baseUrl?: string,
): ReactNode {
  const address = link.getAttribute("href") ?? "";
  // Links to a position within the text don't work, so show only their text.
  if (address === "" || address.startsWith("#")) return content;
  const href = toUrl(address, baseUrl)?.href;
  if (!href || !isSafeLink(href)) return content;
  return (
    <a {...attributes} href={href} target="_blank" rel="noopener noreferrer">
      {content}
    </a>
  );
}

function renderImage(image: Element, baseUrl: string): ReactNode {
  const address = image.getAttribute("src") ?? "";
  const href = toUrl(address, baseUrl)?.href;
  if (address === "" || !href) return null;
  // Pasted images, and images of dashboards on the device, are data URLs. Images can't run scripts.
  const isShown = href.startsWith("data:image/") || isSafeLink(href);
  if (!isShown) return null;
  const alt = image.getAttribute("alt") ?? "";
  return <RemoteImage {...getSafeImageAttributes(image)} src={href} alt={alt} fallback={alt} />;
}

/** Whether this is only the white space between table cells in the source. */
function isBetweenCells({ nodeValue, parentNode }: Node): boolean {
  const isInTable = parentNode instanceof Element && TABLE_TAGS.includes(parentNode.localName);
  return isInTable && nodeValue?.trim() === "";
}

function getCellSpans(element: Element): { colSpan?: number; rowSpan?: number } {
  if (!(element instanceof HTMLTableCellElement)) return {};
  const { colSpan, rowSpan } = element;
  return { ...(colSpan > 1 && { colSpan }), ...(rowSpan > 1 && { rowSpan }) };
}
