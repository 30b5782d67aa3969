import type { UIEvent } from "react";

/** Then the page has come to rest. */
const REST_MS = 100;

/** How high on the screen the line lies that is being read, whatever its size. */
function eyesOn(page: Element): number {
  const { top, height } = page.getBoundingClientRect();
  return top + height / 3;
}

interface Seen {
  readonly page: Element;
  readonly part: Element;
  /** How much of the part lies above that line. */
  readonly share: number;
  /** Its user has scrolled an end of it out of view, although there is room for the whole. */
  readonly isCut: boolean;
}

/** Another size of a page moves all its parts. The one that was looked at stays in view. */
export class HeldPlace {
  readonly #parts: string;
  /** None at the top, where a page begins in any size. */
  #seen: Seen | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** Where the page was put for that. Until its user goes on from there, turning back undoes it. */
  #putAt: number | undefined;

  /** The selector finds the parts of the page. */
  constructor(parts: string) {
    this.#parts = parts;
  }

  /** The page has been scrolled, by its user or because it has got another size. */
  readonly remember = ({ currentTarget: page }: UIEvent): void => {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#look(page), REST_MS);
  };

  #look(page: Element): void {
    if (page.scrollTop === this.#putAt) return;
    this.#putAt = undefined;
    this.#seen = page.scrollTop > 0 ? this.#find(page) : undefined;
  }

  #find(page: Element): Seen | undefined {
    const eyes = eyesOn(page);
    const below = [...page.querySelectorAll(this.#parts)]
      .map((part) => ({ part, box: part.getBoundingClientRect() }))
      .filter(({ box }) => box.bottom > eyes);
    // Who has gone to the end reads what stands there.
    if (page.scrollTop + page.clientHeight >= page.scrollHeight - 1) {
      const end = Math.max(...below.map(({ box }) => box.bottom));
      const last = below.find(({ box }) => box.bottom === end);
      return last && { page, part: last.part, share: 1, isCut: false };
    }
    const top = Math.min(...below.map(({ box }) => box.top));
    const first = below.find(({ box }) => box.top === top);
    if (!first) return undefined;
    const { part, box } = first;
    const rim = page.getBoundingClientRect();
    const isCut = box.height <= rim.height && (top < rim.top || box.bottom > rim.bottom);
    return { page, part, share: (eyes - top) / box.height, isCut };
  }

  /** The parts have moved. */
  readonly restore = (): void => {
    clearTimeout(this.#timer);
    if (!this.#seen) return;
    const { page, part, share, isCut } = this.#seen;
    const { top, height } = part.getBoundingClientRect();
    // It has no place in this size, or has left it to fill the page.
    if (height === 0 || !part.matches(this.#parts)) return;
    page.scrollTop += top + share * height - eyesOn(page);
    if (!isCut) part.scrollIntoView({ block: "nearest" });
    this.#putAt = page.scrollTop;
  };
}
