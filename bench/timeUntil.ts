/** The milliseconds until a text is on the screen, in the page's `#grid`. */
export async function timeUntil(text: string, act: () => void): Promise<number> {
  const start = performance.now();
  act();
  while (!document.querySelector("#grid")?.textContent?.includes(text)) await nextFrame();
  // The frame that holds the cells is over when the one after it begins.
  await nextFrame();
  return performance.now() - start;
}

const nextFrame = () => new Promise(requestAnimationFrame);
