import { useLayoutEffect, useRef } from "react";

/** Names up to this length fit on two lines of nearly every tile, so their height isn't measured. */
const MAX_SHORT_LENGTH = 20;
/** Chinese, Japanese and Korean characters are twice as wide as others. */
const WIDE_LETTER = /[\u2e80-\uffff]/g;
/** In a shortened name, this share of the letters is from the end of the name. */
const END_SHARE = 0.4;

type Props = {
  name: string;
  /** The size of the tile. When it changes, the name is shortened again. */
  widthPx: number;
  heightPx: number;
};

/**
 * Shows the name of a folder or dashboard. If it is too long for its tile, the middle is left out, because
 * names in a folder often differ only at the end.
 */
export function EntryName({ name, widthPx, heightPx }: Props) {
  const element = useRef<HTMLSpanElement>(null);
  const isLong = name.replace(WIDE_LETTER, "  ").length > MAX_SHORT_LENGTH;
  // biome-ignore lint/correctness/useExhaustiveDependencies: fit the name again when the tile's size changes.
  useLayoutEffect(() => {
    if (element.current && isLong) fitName(element.current, name);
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

function fitName(element: HTMLElement, name: string): void {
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
    if (fits(leaveOutMiddle(letters, count))) most = count;
    else tooMany = count;
  }
  text.data = leaveOutMiddle(letters, most);
}

/**
 * Returns about `count` letters from the start and the end of a name, without fragments of words beside the
 * gap.
 */
function leaveOutMiddle(letters: readonly string[], count: number): string {
  const endCount = Math.round(count * END_SHARE);
  const start = letters.slice(0, count - endCount).join("");
  const end = letters.slice(letters.length - endCount).join("");
  return `${start.replace(/\s+\S{0,3}$/, "")}… ${end.replace(/^\S{0,6}\s+/, "")}`;
}
