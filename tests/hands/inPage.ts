/** These functions run in the page, so they can't use anything from outside. */

export type Cells = readonly (readonly string[])[];

/**
 * Copies cells as spreadsheets do: as text and as a table. In the text, the last row ends with a line break,
 * too.
 */
export function copyCells(cells: Cells): void {
  const fill = (event: ClipboardEvent) => {
    const text = cells.map((row) => `${row.join("\t")}\r\n`).join("");
    const rows = cells.map((row) => `<tr>${row.map((cell) => `<td>${cell}</td>`).join("")}</tr>`);
    event.clipboardData?.setData("text/plain", text);
    event.clipboardData?.setData("text/html", `<table>${rows.join("")}</table>`);
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener("copy", fill, { capture: true, once: true });
  document.execCommand("copy");
}

/** Selects the text like the menu above a field, without pressing keys. */
export function selectAll(): void {
  document.execCommand("selectAll");
}

/** Returns what a phone's keyboard knows about the focused field. */
export function readFocusedField() {
  const field = document.activeElement;
  const kind = field instanceof HTMLInputElement ? field.inputMode || field.type : "text";
  return {
    hasSuggestions: ["text", "search"].includes(kind),
    isMultiline: !(field instanceof HTMLInputElement),
    hasSpellcheck: field instanceof HTMLElement && field.spellcheck,
  };
}

/** Watches whether the page ends the word that is being typed, for example by moving the focus. */
export function watchUnfinishedWord(): void {
  Reflect.set(window, "isWordOpen", true);
  const end = () => Reflect.set(window, "isWordOpen", false);
  addEventListener("compositionend", end, { capture: true, once: true });
}

export function isWordUnfinished(word: string): boolean {
  if (!Reflect.get(window, "isWordOpen")) return false;
  const field = document.activeElement;
  const hasValue = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
  return (hasValue ? field.value : (field?.textContent ?? "")).endsWith(word);
}

/**
 * Returns why a finger can't reach the element now, or undefined if it can. Scrolls to an element that is out
 * of view.
 */
export async function findObstacle(element: Element): Promise<string | undefined> {
  const look = () =>
    new Promise<IntersectionObserverEntry | undefined>((resolve) => {
      const observer = new IntersectionObserver(([entry]) => {
        observer.disconnect();
        requestAnimationFrame(() => resolve(entry));
      });
      observer.observe(element);
    });
  const readBox = () => JSON.stringify(element.getBoundingClientRect());
  const before = readBox();
  const { intersectionRatio = 0 } = (await look()) ?? {};
  if (readBox() !== before) return "The element is moving";
  const { x, y, width, height } = element.getBoundingClientRect();
  const hit = document.elementFromPoint(x + width / 2, y + height / 2);
  if (element.contains(hit) || hit?.closest("label")?.control === element) return undefined;
  if (intersectionRatio < 0.5) element.scrollIntoView({ block: "center", inline: "center" });
  return `${hit?.outerHTML} covers the element`;
}
