import { Component, type ReactNode } from "react";
import { log } from "../../../shared/core/log.ts";
import { EmptyState } from "../../../shared/ui/lists/EmptyState.tsx";

type Props = {
  /**
   * The data that the content shows. After an error, the content is drawn again as soon as one of these
   * values changes.
   */
  data: readonly unknown[];
  text: string;
  onFailure?: () => void;
  children: ReactNode;
};
type State = { hasFailed: boolean };

/** Shows a message in place of content that causes an error. Everything around the content stays. */
export class ErrorBoundary extends Component<Props, State> {
  override state: State = { hasFailed: false };

  static getDerivedStateFromError(): State {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown): void {
    log.error("A part of the page could not be drawn", error);
    this.props.onFailure?.();
  }

  override componentDidUpdate({ data }: Props): void {
    const isNew = this.props.data.some((value, index) => value !== data[index]);
    if (isNew && this.state.hasFailed) this.setState({ hasFailed: false });
  }

  override render(): ReactNode {
    if (!this.state.hasFailed) return this.props.children;
    return <EmptyState icon="info.svg" text={this.props.text} />;
  }
}
