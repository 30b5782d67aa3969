import type { Widget } from "../../widgets/Widget.ts";
import type { SelectionKind } from "./disabledDuringSelection.ts";

interface SelectionAction {
  readonly id: string;
  readonly text: string;
  /** Without an icon, the button shows its text. */
  readonly icon?: string;
  readonly isDisabled?: boolean;
  readonly run: () => void;
}

/** Rows or dates that the user has selected in a dashboard, and the commands for them. */
export interface ToolbarSelection {
  readonly kind: Exclude<SelectionKind, "none">;
  /** The number of selected rows or dates. The toolbar is visible while it isn't 0. */
  readonly count: number;
  /**
   * Set if everything that is selected belongs to one widget. The user can't use other widgets until the
   * selection is cleared.
   */
  readonly widget?: Widget;
  /** The title of the toolbar, such as the name of the widget. */
  readonly title?: string;
  /** The number of selected rows or dates as the toolbar shows it, such as "Selected (3)". */
  readonly countText: string;
  readonly backButtonId: string;
  readonly actions: readonly SelectionAction[];
  clear(): void;
}
