/** Returns the milliseconds until a text is visible in the page's `#grid`. */
export async function measureTimeUntilText(text: string, act: () => void): Promise<number> {
  const start = performance.now();
  act();
  while (!document.querySelector("#grid")?.textContent?.includes(text)) await nextFrame();
  // The frame with the cells has been drawn when the next frame begins.
  await nextFrame();
  return performance.now() - start;
}

const nextFrame = () => new Promise(requestAnimationFrame);
