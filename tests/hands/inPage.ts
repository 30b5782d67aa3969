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

export function isWrittenLast(word: string): boolean {
  const field = document.activeElement;
  const hasValue = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
  return (hasValue ? field.value : (field?.textContent ?? "")).endsWith(word);
}

/** Until it stands still and a finger can get to it. False if it has gone meanwhile. */
export async function settle(thing: Element): Promise<boolean> {
  const WAIT_MS = 30_000;
  const STILL_FRAMES = 3;
  const end = performance.now() + WAIT_MS;
  let last = "";
  let still = 0;
  while (thing.isConnected) {
    const { x, y, width, height } = thing.getBoundingClientRect();
    const hit = document.elementFromPoint(x + width / 2, y + height / 2);
    const isReached = thing.contains(hit) || hit?.closest("label")?.control === thing;
    const place = [x, y, width, height].join();
    still = place === last ? still + 1 : 0;
    last = place;
    if (still >= STILL_FRAMES && isReached) return true;
    if (still === STILL_FRAMES) thing.scrollIntoView({ block: "center", inline: "center" });
    if (performance.now() > end) throw new Error(`${hit?.outerHTML} covers ${thing.outerHTML}`);
    await new Promise(requestAnimationFrame);
  }
  return false;
}
