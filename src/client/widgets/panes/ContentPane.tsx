import { observer } from "mobx-react-lite";
import type { WidgetContentProps } from "../widgetViews.ts";
import { withServerAddresses } from "./addresses.ts";
import { SandboxedPage } from "./SandboxedPage.tsx";

/**
 * Large text is made smaller, though no smaller than usual, where its place is too low for it. What
 * is longer even then has to be scrolled, and so stays large.
 */
const FITTING = `<script>addEventListener("load", () => {
  const page = document.documentElement;
  const usual = 16 / Number.parseFloat(getComputedStyle(page).fontSize);
  const fits = (size) => {
    document.body.style.zoom = size;
    return page.scrollHeight <= innerHeight;
  };
  const fit = () => {
    for (let size = 1; size > usual; size -= 0.1) if (fits(size)) return;
    if (!fits(usual)) document.body.style.zoom = "";
  };
  if (usual >= 1) return;
  fit();
  addEventListener("resize", fit);
});</script>`;

/** A text or page that somebody wrote for the dashboard. */
export const ContentPane = observer(function ContentPane({ widget, host }: WidgetContentProps) {
  return (
    <SandboxedPage
      title={widget.title || host.texts.WIDGET}
      markup={FITTING + withServerAddresses(widget.properties?.content ?? "", host.baseUrl)}
      isPanned={host.isPanned}
      isHeld={host.isHeld}
      {...(widget.kind === "content" && { className: "text-pane" })}
    />
  );
});
