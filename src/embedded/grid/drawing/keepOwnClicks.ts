/**
 * Where a window or a menu closes under a double click, the second half hits what lay beneath. In this
 * element it does nothing, unless the first half was there too. Gives what ends that.
 */
export function keepOwnClicks(element: HTMLElement): () => void {
  const ended = new AbortController();
  const options = { capture: true, signal: ended.signal };
  // The element may have been drawn anew between the two.
  let isOwn = true;
  const begin = ({ detail, target }: MouseEvent) => {
    if (detail < 2) isOwn = target instanceof Node && element.contains(target);
  };
  const check = (event: MouseEvent) => {
    if (event.detail < 2 || isOwn) return;
    event.stopPropagation();
    event.preventDefault();
  };
  addEventListener("mousedown", begin, options);
  element.addEventListener("click", check, options);
  element.addEventListener("dblclick", check, options);
  return () => ended.abort();
}
