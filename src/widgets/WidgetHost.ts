import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import type { User } from "../connection/User.ts";
import type { Events } from "../core/Events.ts";
import type { Texts } from "../text/texts.ts";
import type { Messages } from "../ui/Messages.ts";
import type { MergeOptions } from "./mergeAnswer.ts";
import type { JsonObject, Widget } from "./Widget.ts";
import type { WidgetParameters } from "./WidgetParameters.ts";

/** A member of a dimension, wherever it was tapped. */
export interface MemberReference {
  readonly hostCode: string;
  readonly name: string;
  readonly keyId?: number;
  readonly dimId?: number;
}

/** Where a panel about something is to open. */
export type Anchor = Element | { readonly x: number; readonly y: number };

export type WidgetEvents = {
  /** A member was tapped: a point or a label of a chart, a row of a grid. */
  membertap: [widget: Widget, member: MemberReference, anchor: Anchor];
  /** The header of a grid's column was tapped that has a menu. */
  headertap: [widget: Widget, column: JsonObject, anchor: Anchor];
  /** Dates were marked on a chart, or a mark was taken away. */
  dateselection: [widget: Widget];
  /** One of several rows was chosen that something is to be done with, or is so no longer. */
  gridrowselected: [widget: Widget, row: JsonObject, isSelected: boolean];
};

/** What the content of a widget may use of the dashboard that it stands in. */
export interface WidgetHost {
  readonly texts: Texts;
  readonly messages: Messages;
  readonly features: Features;
  readonly user: User;
  /** The address of the dashboard server, below which uploaded pictures lie. */
  readonly baseUrl: string;
  readonly parameters: WidgetParameters;
  readonly events: Events<WidgetEvents>;
  /** Ends when the dashboard is left. */
  readonly closed: AbortSignal;
  /**
   * Has the server work out the widget anew under its parameters, and gives what it answers for it.
   * Undefined after a failure, of which the user then knows: take back what was changed in advance.
   */
  request(widget: Widget, fields?: RequestFields): Promise<JsonObject | undefined>;
  /** Takes an answer over into the widget's record; its views follow. */
  merge(widget: Widget, answer: JsonObject, options?: MergeOptions): void;
}
