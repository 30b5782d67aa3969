import { observer } from "mobx-react-lite";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { makeUniqueKeys } from "../../../shared/ui/makeUniqueKeys.ts";
import type { Widget } from "../Widget.ts";
import type { DashboardLink } from "../WidgetProperties.ts";
import type { FrameHost } from "./FrameHost.ts";
import "./dashboard-links.css";

type Props = { widget: Widget; links: readonly DashboardLink[]; host: FrameHost };

export const DashboardLinks = observer(function DashboardLinks({ widget, links, host }: Props) {
  const { contentTitle, isPinned = false } = widget.properties?.widgetContent ?? {};
  const name = contentTitle || host.texts.DASHBOARD_LINKS;
  const keys = makeUniqueKeys(links.map((link) => link.url || link.dashboardId || link.name || ""));
  return (
    <section className="dashboard-links" data-item-id="widgetMsg">
      <button
        type="button"
        className="dashboard-links-title primary-header"
        data-item-id="dashboardLinksTitle"
        aria-label={name}
        aria-expanded={isPinned}
        onClick={() => host.toggleLinks(widget)}
      >
        <Icon src="link.svg" className="dashboard-links-sign" />
        <span className="dashboard-links-name">{name}</span>
        <Icon
          src={isPinned ? "downarrowg.svg" : "uparrowg.svg"}
          className="dashboard-links-arrow"
        />
      </button>
      {isPinned && (
        <ul className="dashboard-links-list">
          {links.map((link, index) => (
            <li key={keys[index]}>
              <button type="button" className="dashboard-link" onClick={() => host.openLink(link)}>
                {link.title || link.name}
              </button>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
});
