/** The name of a filter as people read it. Servers put a part of some between <em> and </em>. */
export function withoutMarks(name: string): string {
  return name.replaceAll(/<\/?em>/g, "");
}
