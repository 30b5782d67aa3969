import type { Widget } from "../../widgets/Widget.ts";
import type { ToolbarState } from "./toolbarStates.ts";

interface ChoiceAction {
  readonly id: string;
  readonly text: string;
  /** Without an icon, the text itself is the button. */
  readonly icon?: string;
  readonly isDisabled?: boolean;
  readonly run: () => void;
}

/** Several things that the user has chosen in a dashboard, for something to be done with them. */
export interface Choice {
  readonly state: Exclude<ToolbarState, "none">;
  /** The toolbar shows as long as there are any. */
  readonly count: number;
  /** The only widget that can be used meanwhile, if they are all in one. */
  readonly widget?: Widget;
  /** What they belong to, if that needs to be said. */
  readonly title?: string;
  /** The count as the toolbar tells it. */
  readonly countText: string;
  readonly backId: string;
  readonly actions: readonly ChoiceAction[];
  /** Nothing is chosen any more. */
  clear(): void;
}
