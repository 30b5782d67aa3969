/** The server marks the part of a name that matters most. */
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
