import type { Interaction } from "../interaction/Interaction.ts";
import type { FrameHost } from "../widgets/frame/FrameHost.ts";

/** What the page around the widgets uses of their dashboard. */
export interface LayoutHost extends FrameHost {
  readonly interaction: Interaction;
  /** Its user may say which widgets stand where. */
  readonly canEditLayout: boolean;
  /** How far its user has scrolled the page, in pixels. */
  readonly scrollTop: number;
  readonly noteScroll: (scrollTop: number) => void;
}
