import { observer } from "mobx-react-lite";
import type { WidgetContentProps } from "../widgetViews.ts";
import { makeAddressesAbsolute } from "./addresses.ts";
import { SandboxedPage } from "./SandboxedPage.tsx";

/**
 * The user may have enlarged all text. In a low widget, this script shrinks it until it fits, but not below
 * the usual size. If it doesn't fit even then, the user has to scroll anyway, so it stays large.
 */
const FIT_TEXT_SCRIPT = `<script>addEventListener("load", () => {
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

/** Shows a text or a web page that the designer has written for this widget. */
export const ContentPane = observer(function ContentPane({ widget, host }: WidgetContentProps) {
  return (
    <SandboxedPage
      title={widget.title || host.texts.WIDGET}
      markup={
        FIT_TEXT_SCRIPT + makeAddressesAbsolute(widget.properties?.content ?? "", host.baseUrl)
      }
      isPanModeOn={host.isPanModeOn}
      blocksScrolling={host.blocksInnerScrolling}
      {...(widget.kind === "content" && { className: "text-pane" })}
    />
  );
});
