import { createContext, type ReactNode, useContext } from "react";
import type { DispatchedAction, QuickActionPage } from "./QuickAction.ts";

/** What the page tells the picker, as far as it does. */
interface QuickActionContextValue {
  /** Read whenever it is needed, so it can be an object that follows the page. */
  readonly app?: Partial<QuickActionPage> | undefined;
  /** The picker stays where it is, out of sight. */
  readonly dialogClosed?: boolean | undefined;
  /** The picker has closed itself. It opens again after the page has drawn it closed. */
  readonly onClose?: (() => void) | undefined;
  /** Each new one is run once, with the values that it names. */
  readonly dispatchedAction?: DispatchedAction | undefined;
}

const QuickActionContext = createContext<QuickActionContextValue>({});

export function useQuickActionState(): QuickActionContextValue {
  return useContext(QuickActionContext);
}

type Props = QuickActionContextValue & { children?: ReactNode };

/** Around the picker, for pages that want more of it than to be open while it is mounted. */
export function QuickActionState({ children, ...value }: Props) {
  return (
    <QuickActionContext value={value}>
      {/* Before the picker has come, it has no way to hide itself. */}
      <div hidden={value.dialogClosed === true}>{children}</div>
    </QuickActionContext>
  );
}
