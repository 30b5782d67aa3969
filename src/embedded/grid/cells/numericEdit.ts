/** How a cell came to be edited: the key, or a double click. */
export interface EditStart {
  readonly text: string;
  readonly selection: "all" | "end";
}

/** Nothing where a key begins no edit: the first one has to be a digit. */
export function startEdit(shown: unknown, separator: string, key?: string): EditStart | undefined {
  const text = keepNumber(String(shown ?? ""), separator);
  if (key === undefined || key === "Enter") return { text, selection: "all" };
  if (key === "F2") return { text, selection: "end" };
  if (key === "Backspace") return { text: "", selection: "end" };
  return /^\d$/.test(key) ? { text: key, selection: "end" } : undefined;
}

/** Leaves only what can stand in a number. */
function keepNumber(text: string, separator: string): string {
  return [...text].filter((sign) => /[\d-]/.test(sign) || sign === separator).join("");
}

/** Leaves what people write into a number, also where they are used to other signs. */
export function keepSigns(text: string): string {
  return text.replace(/[^\d.,-]/g, "");
}

/** Whether it can be told what is meant. Nothing at all leaves the figure as it was. */
export function isClear(text: string, separator: string): boolean {
  return text.trim() === "" || readNumber(text, separator) !== undefined;
}

/** The figure that was entered; nothing for none, and for the one that the cell had before. */
export function readEdit(text: string, before: unknown, separator: string): number | undefined {
  const value = readNumber(text, separator);
  return value === undefined || value === readFigure(before, separator) ? undefined : value;
}

function readNumber(text: string, separator: string): number | undefined {
  if (text.trim() === "") return undefined;
  const other = separator === "." ? "," : ".";
  const groups =
    other === "," ? /^-?[1-9]\d{0,2}(,\d{3})+(?![\d,])/ : /^-?[1-9]\d{0,2}(\.\d{3})+(?![\d.])/;
  const digits = groups.test(text) ? text.replaceAll(other, "") : text;
  // Nobody can tell what it separates here.
  if (digits.includes(other)) return undefined;
  const value = Number(digits.replace(separator, "."));
  return Number.isNaN(value) ? undefined : value;
}

/** Cells hold figures as they are shown, with signs between groups of digits. */
function readFigure(shown: unknown, separator: string): number | undefined {
  return readNumber(keepNumber(String(shown ?? ""), separator), separator);
}
