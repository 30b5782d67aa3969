import { useLayoutEffect, useRef } from "react";

/** Shorter ones fit into two lines of nearly any tile, and are not measured. */
const SHORT = 20;
/** Chinese, Japanese and Korean letters take the room of two others. */
const WIDE_LETTER = /[\u2e80-\uffff]/g;
/** Of what can be shown, so much is the end of the name. */
const END_SHARE = 0.4;

type Props = {
  name: string;
  /** The size of the tile, with which the room for the name changes. */
  widthPx: number;
  heightPx: number;
};

/** A name that is too long for its tile loses its middle: names in a folder often differ at their ends. */
export function EntryName({ name, widthPx, heightPx }: Props) {
  const element = useRef<HTMLSpanElement>(null);
  const isLong = name.replace(WIDE_LETTER, "  ").length > SHORT;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is fitted anew when its room changes.
  useLayoutEffect(() => {
    if (element.current && isLong) abridgeIn(element.current, name);
  }, [name, widthPx, heightPx]);
  return (
    <>
      <span
        ref={element}
        className="db-title primary-font-color"
        title={name}
        aria-hidden={isLong || undefined}
      >
        {name}
      </span>
      {isLong && <span className="unseen">{name}</span>}
    </>
  );
}

function abridgeIn(element: HTMLElement, name: string): void {
  const text = element.firstChild;
  if (!(text instanceof Text)) return;
  const fits = (shown: string) => {
    text.data = shown;
    return element.scrollHeight <= element.clientHeight + 1;
  };
  if (fits(name)) return;
  const letters = [...name];
  let [most, tooMany] = [0, letters.length];
  while (tooMany - most > 1) {
    const count = Math.floor((most + tooMany) / 2);
    if (fits(abridge(letters, count))) most = count;
    else tooMany = count;
  }
  text.data = abridge(letters, most);
}

/** So many letters of a name, without short pieces of words at the gap. */
function abridge(letters: readonly string[], count: number): string {
  const endCount = Math.round(count * END_SHARE);
  const start = letters.slice(0, count - endCount).join("");
  const end = letters.slice(letters.length - endCount).join("");
  return `${start.replace(/\s+\S{0,3}$/, "")}… ${end.replace(/^\S{0,6}\s+/, "")}`;
}
