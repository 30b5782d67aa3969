/** Draws a text in which the server has marked a part with `<em>` and `</em>`. */
export function Emphasised({ text }: { text: string }) {
  const [, before, marked, after] = text.match(/^(.*?)<em>(.*?)<\/em>(.*)$/s) ?? [];
  if (marked === undefined) return text;
  return (
    <>
      {before}
      <em>{marked}</em>
      {after}
    </>
  );
}
