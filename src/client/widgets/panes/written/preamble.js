/*
 * Runs in the frame before the designer's page. The code is in blocks, so that it doesn't declare global
 * names that the page may use.
 */

// Messages from the client.
addEventListener("message", (event) => {
  const { font, isPanned, isHeld } = event.data ?? {};
  if (event.source !== parent || (!font && isPanned === undefined)) return;
  event.stopImmediatePropagation();
  if (font) document.fonts.add(new FontFace("Open Sans", font, { weight: "300 800" }));
  else {
    document.documentElement.classList.toggle("orvane-panned", isPanned);
    document.documentElement.classList.toggle("orvane-held", isHeld);
  }
});
parent.postMessage({ isListening: true }, "*");

// In a frame without an origin, access to storage or cookies causes an error, which would end the page's
// script. Therefore, the page gets a storage in memory, and finds cookies turned off. The client stores the
// values and returns them in the frame's name when the page is reloaded, for example with other figures.
{
  class Memory {
    constructor(stored) {
      Object.assign(this, stored);
    }
    get length() {
      return Object.keys(this).length;
    }
    key(index) {
      return Object.keys(this)[index] ?? null;
    }
    getItem(name) {
      return Object.hasOwn(this, name) ? this[name] : null;
    }
    setItem(name, given) {
      const value = String(given);
      const isOpen = { configurable: true, enumerable: true, writable: true };
      Object.defineProperty(this, name, { value, ...isOpen });
    }
    removeItem(name) {
      delete this[name];
    }
    clear() {
      for (const name of Object.keys(this)) delete this[name];
    }
  }
  const stored = JSON.parse(window.name || "{}");
  window.name = "";
  const memories = {};
  const tell = () => parent.postMessage({ stored: memories }, "*");
  const traps = {
    set(_, name, value, memory) {
      memory.setItem(name, value);
      return true;
    },
    defineProperty(...change) {
      const isDone = Reflect.defineProperty(...change);
      tell();
      return isDone;
    },
    deleteProperty(...change) {
      const isDone = Reflect.deleteProperty(...change);
      tell();
      return isDone;
    },
  };
  const configurable = true;
  for (const name of ["localStorage", "sessionStorage"]) {
    memories[name] = new Memory(stored[name]);
    const value = new Proxy(memories[name], traps);
    Object.defineProperty(window, name, { configurable, value });
  }
  Object.defineProperty(document, "cookie", { configurable, get: () => "", set: () => undefined });
}

// Browsers block `alert` in this frame, so the page shows a dialog instead.
window.alert = (text = "") => {
  const message = document.createElement("dialog");
  const button = document.createElement("button");
  message.className = "orvane-message";
  button.textContent = "OK";
  button.addEventListener("click", () => message.close());
  message.addEventListener("close", () => message.remove());
  message.append(String(text), button);
  document.documentElement.append(message);
  message.showModal();
};

// Links open outside the client, even if their target is the whole window. Links to a part of the page scroll
// to it. Browsers ignore `javascript:` links in this frame, so this code runs them.
addEventListener("click", (event) => {
  const link = event.target.closest?.("a");
  if (/^_(top|parent)$/i.test(link?.getAttribute("target"))) link.setAttribute("target", "_blank");
  const reference = link?.getAttribute("href") ?? "";
  const [, kind, rest] = /^\s*(#|javascript:)(.*)/is.exec(reference) ?? [];
  if (!kind || event.defaultPrevented) return;
  event.preventDefault();
  const text = rest.replace(/(%[\da-f]{2})+/gi, decodeURIComponent);
  if (kind === "#") {
    const part = document.getElementById(text) ?? document.getElementsByName(text)[0];
    (part ?? document.documentElement).scrollIntoView();
  } else {
    const script = document.createElement("script");
    script.text = text;
    document.head.append(script);
    script.remove();
  }
});

// `max-inline-size` only reduces the width of images that are too wide for the page. This also reduces their
// height, so that they are not distorted.
{
  const isSqueezed = (picture) => {
    const { width, height, naturalWidth, naturalHeight } = picture;
    if (width * naturalHeight >= height * naturalWidth) return false;
    // With other values, the browser crops or reduces the image without distortion.
    return getComputedStyle(picture).objectFit === "fill";
  };
  // First changes all images, then measures them, and then changes them again. If each were measured
  // separately, a page with hundreds of images would freeze.
  const keepForm = (changes) => {
    const squeezed = changes.map(({ target }) => target).filter(isSqueezed);
    const found = squeezed.map(({ width, style }) => ({ room: width, maxWidth: style.maxWidth }));
    for (const { style } of squeezed) style.maxWidth = "none";
    const wanted = squeezed.map(({ width, height }) => ({ width, height }));
    for (const [index, { style }] of squeezed.entries()) {
      const { room, maxWidth } = found[index];
      const { width, height } = wanted[index];
      style.maxWidth = maxWidth;
      if (width > room) Object.assign(style, { height: "auto", aspectRatio: `${width}/${height}` });
    }
  };
  // Waits for the next frame, because a change of sizes within the observer causes an error.
  const later = (changes) => requestAnimationFrame(() => keepForm(changes));
  const sizes = new ResizeObserver(later);
  const watch = ({ target }) => target.localName === "img" && sizes.observe(target);
  document.addEventListener("load", watch, true);
}
