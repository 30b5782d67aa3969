import type { Interaction } from "../interaction/Interaction.ts";
import type { FrameHost } from "../widgets/frame/FrameHost.ts";

/** What a layout can use of the dashboard that it arranges. */
export interface LayoutHost extends FrameHost {
  readonly interaction: Interaction;
  readonly canEditLayout: boolean;
  readonly scrollTop: number;
  readonly setScrollTop: (scrollTop: number) => void;
}
