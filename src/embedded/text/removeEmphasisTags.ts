/** Removes the `<em>` tags that servers put into the names of some filters. */
export function removeEmphasisTags(name: string): string {
  return name.replaceAll(/<\/?em>/g, "");
}
