import type { Interaction } from "../interaction/Interaction.ts";
import type { FrameHost } from "../widgets/frame/FrameHost.ts";

/** The part of a dashboard that its layout can use. */
export interface LayoutHost extends FrameHost {
  readonly interaction: Interaction;
  readonly canEditLayout: boolean;
  readonly scrollTop: number;
  readonly setScrollTop: (scrollTop: number) => void;
}
