/** These functions run in the page, so they name nothing from outside. */

export type Cells = readonly (readonly string[])[];

/** As spreadsheets do it, with a line end behind each row. */
export function copy(cells: Cells): void {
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

/** As the menu above a field does it. */
export function selectAll(): void {
  document.execCommand("selectAll");
}

/** What a keyboard on the screen knows of the field that has the focus. */
export function readField() {
  const field = document.activeElement;
  const kind = field instanceof HTMLInputElement ? field.inputMode || field.type : "text";
  return {
    hasSuggestions: ["text", "search"].includes(kind),
    hasLines: !(field instanceof HTMLInputElement),
    isChecked: field instanceof HTMLElement && field.spellcheck,
  };
}

/** Pages may end a word, such as by taking the focus elsewhere. */
export function watchWord(): void {
  Reflect.set(window, "isWordOpen", true);
  const end = () => Reflect.set(window, "isWordOpen", false);
  addEventListener("compositionend", end, { capture: true, once: true });
}

export function isWordOpen(word: string): boolean {
  if (!Reflect.get(window, "isWordOpen")) return false;
  const field = document.activeElement;
  const hasValue = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
  return (hasValue ? field.value : (field?.textContent ?? "")).endsWith(word);
}

/** What keeps fingers from a thing, once that stands still. What is out of sight is scrolled to. */
export async function findObstacle(thing: Element): Promise<string | undefined> {
  const look = () =>
    new Promise<IntersectionObserverEntry | undefined>((resolve) => {
      const observer = new IntersectionObserver(([entry]) => {
        observer.disconnect();
        requestAnimationFrame(() => resolve(entry));
      });
      observer.observe(thing);
    });
  const readPlace = () => JSON.stringify(thing.getBoundingClientRect());
  const before = readPlace();
  const { intersectionRatio = 0 } = (await look()) ?? {};
  if (readPlace() !== before) return "It moves";
  const { x, y, width, height } = thing.getBoundingClientRect();
  const hit = document.elementFromPoint(x + width / 2, y + height / 2);
  if (thing.contains(hit) || hit?.closest("label")?.control === thing) return undefined;
  if (intersectionRatio < 0.5) thing.scrollIntoView({ block: "center", inline: "center" });
  return `${hit?.outerHTML} lies over it`;
}
