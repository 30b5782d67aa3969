import { observer } from "mobx-react-lite";
import { type ReactNode, useRef } from "react";
import { classNames } from "../classNames.ts";
import { FloatingLayer, PendingLayer, useFloatingLayers } from "../floating/FloatingLayer.tsx";
import type { Alignment } from "../floating/layerPosition.ts";
import type { Target } from "../floating/usePositionBeside.ts";
import { PageStack, StackedPage } from "../PageStack.tsx";
import type { Panel, PanelPage } from "./Panel.ts";
import { PanelPageContext } from "./panelPage.ts";
import { useRestoreFocusToTitle } from "./useRestoreFocusToTitle.ts";
import "./panel.css";

type Props = {
  panel: Panel;
  /** The title for screen readers. */
  label: string;
  /** The id of an element that describes the panel, for pages without a title. */
  describedBy?: string;
  /** With a target, the panel is a card beside it. */
  target?: Target | null | undefined;
  alignment?: Alignment;
  /**
   * With "right", the panel is at the side of the screen. Without a target or an edge, it is a dialog in the
   * middle.
   */
  edge?: "right";
  className?: string;
  itemId?: string;
  /** Always visible beside the pages. The caller must lay out both. */
  beside?: ReactNode;
  /** Draws a page: its header, its content and its buttons. */
  children: (page: PanelPage) => ReactNode;
};

export const PanelView = observer(function PanelView(props: Props) {
  const { panel } = props;
  const layers = useFloatingLayers();
  if (!panel.isOpen) return null;
  return layers?.isPageCovered ? (
    <PendingLayer onLeave={panel.discardAndClose} />
  ) : (
    <OpenPanel {...props} />
  );
});

/**
 * The title gets the focus first, so that screen readers start there. Browsers would choose the first button.
 * On pages with fields, the first field gets the focus, so that the user can type at once.
 */
const INITIAL_FOCUS = [
  ".panel-pages .panel-fields :is(input, select, textarea)",
  ".panel-pages :is(h2.header-title, .search-header-heading)",
];

const OpenPanel = observer(function OpenPanel(props: Props) {
  const { panel, label, target, alignment = "tc-bc", edge, className, itemId, children } = props;
  const { beside, describedBy } = props;
  const { entries, leavingEntry, currentEntry } = panel;
  const closeHandlers = {
    dismissed: panel.dismiss,
    back: panel.handleBackGesture,
    left: panel.discardAndClose,
  };
  const isCard = target != null;
  const content = useRef<HTMLDivElement>(null);
  useRestoreFocusToTitle(content);
  return (
    <FloatingLayer
      label={label}
      describedBy={describedBy}
      initialFocus={INITIAL_FOCUS}
      target={target}
      alignment={alignment}
      edge={edge}
      itemId={itemId}
      className={classNames("panel", `panel-${isCard ? "card" : (edge ?? "dialog")}`, className)}
      onClose={(cause) => void closeHandlers[cause]()}
    >
      {beside && <div className="panel-beside">{beside}</div>}
      <div
        ref={content}
        className="panel-pages"
        onClickCapture={panel.forgetServerRefusal}
        onInputCapture={panel.forgetServerRefusal}
      >
        <PageStack
          shownPage={currentEntry.id}
          slide={leavingEntry ? "right" : "left"}
          hasContentHeight={edge === undefined}
        >
          {(leavingEntry ? [...entries, leavingEntry] : entries).map(({ id, page }, index) => (
            <StackedPage key={id} name={id} itemId={page.name}>
              <PanelPageContext
                value={{
                  panel,
                  page,
                  isCard,
                  onBack: index > 0 ? panel.handleBackIcon : undefined,
                }}
              >
                <section className="panel-page">{children(page)}</section>
              </PanelPageContext>
            </StackedPage>
          ))}
        </PageStack>
      </div>
    </FloatingLayer>
  );
});
