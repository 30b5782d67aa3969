/** Draws a text in which the server has marked a part with `<em>` and `</em>`. */
export function Emphasised({ text }: { text: string }) {
  const [, before, emphasised, after] = text.match(/^(.*?)<em>(.*?)<\/em>(.*)$/s) ?? [];
  if (emphasised === undefined) return text;
  return (
    <>
      {before}
      <em>{emphasised}</em>
      {after}
    </>
  );
}
