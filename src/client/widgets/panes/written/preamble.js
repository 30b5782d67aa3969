/*
 * Runs in the frame of a written page, before it. Nothing here has a name outside of its block: all names
 * are the page's.
 */

// What the client says.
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

// What the client keeps is not for the page, and browsers stop the script that asks for it. So the page
// has a memory of its own, and finds cookies turned off. The client hands it on by the name of the frame
// when the page comes anew, as with other figures.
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

// Browsers show no messages of pages in such a frame, so the page shows its own within it.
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

// Links open beside the client, where they can't take its place, even if they ask for it. Those to another
// part of the page scroll it. Browsers follow none to a script here, so the page runs it.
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

// Pictures that are wider than the page get less height, too, or they would be squeezed.
{
  const isSqueezed = (picture) => {
    const { width, height, naturalWidth, naturalHeight } = picture;
    if (width * naturalHeight >= height * naturalWidth) return false;
    // Some are cut or made smaller instead.
    return getComputedStyle(picture).objectFit === "fill";
  };
  // All are measured together, or a page with hundreds of them would stand still.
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
  // Whatever changes its size at once would be an error of the page.
  const later = (changes) => requestAnimationFrame(() => keepForm(changes));
  const sizes = new ResizeObserver(later);
  const watch = ({ target }) => target.localName === "img" && sizes.observe(target);
  document.addEventListener("load", watch, true);
}
