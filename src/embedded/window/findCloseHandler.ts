import { createContext, isValidElement } from "react";
import { toObject } from "../../shared/core/json.ts";

/** The function that closes the window of the views inside. Some pages pass it only to the outer view. */
export const CloseContext = createContext<(() => void) | undefined>(undefined);

/**
 * Finds the function that closes a view's window: a method of the window, or one of several callbacks. If
 * there is none, the properties of the view inside are searched, too.
 */
export function findCloseHandler(viewProperties: object): (() => void) | undefined {
  const { hostContainer, getParentContainer, children, ...others } = toObject(viewProperties);
  const { onCalloutCancel } = toObject(hostContainer);
  if (typeof onCalloutCancel === "function") return () => onCalloutCancel.call(hostContainer);
  if (typeof getParentContainer === "function") return () => getParentContainer()?.close();
  const close = others.closeView ?? others.closeHandler ?? others.onClose;
  if (typeof close === "function") return () => close();
  return isValidElement<object>(children) ? findCloseHandler(children.props) : undefined;
}
