import { observer } from "mobx-react-lite";
import { useState } from "react";
import { classNames } from "../../shared/ui/classNames.ts";
import { FloatingLayer } from "../../shared/ui/floating/FloatingLayer.tsx";
import { Icon } from "../../shared/ui/Icon.tsx";
import { ListRow } from "../../shared/ui/lists/ListRow.tsx";
import type { Catalogue } from "./Catalogue.ts";
import "./path-title.css";

const INDENT_PX = 15;
const FIRST_INDENT_PX = 5;

type Props = {
  catalogue: Catalogue;
  title: string;
  /** A smaller line below the title, such as the filters of the dashboard. */
  detail?: string | undefined;
};

/** The title of a page. If there are parent folders, a tap on the title opens a menu with them. */
export const PathTitle = observer(function PathTitle({ catalogue, title, detail }: Props) {
  const { parentFolders } = catalogue;
  const [corner, setCorner] = useState<Element | null>(null);
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
  if (parentFolders.length === 0) {
    return (
      <h1 key={title} className="path-title">
        <span
          className={classNames(
            "path-title-line",
            "dashboard-no-path",
            detail && "dashboard-has-filters",
          )}
          data-item-id="dashboardTitleContainer"
        >
          <Title title={title} detail={detail} />
        </span>
      </h1>
    );
  }
  return (
    <>
      <h1 key={title} className="path-title">
        <button
          type="button"
          className={classNames(
            "path-title-line",
            "dashboard-has-path",
            detail && "dashboard-has-filters",
            isOpen && "dashboard-title-path-opened",
          )}
          data-item-id="dashboardTitleContainer"
          aria-expanded={isOpen}
          onClick={() => setOpen(true)}
        >
          <Title title={title} detail={detail} />
          <span ref={setCorner} className="path-title-corner" data-item-id="cornerMenuIcon">
            <Icon src="backg.svg" className="path-title-arrow" />
          </span>
        </button>
      </h1>
      {isOpen && (
        <FloatingLayer
          label={title}
          target={corner}
          alignment="tr-br"
          className="path-menu"
          onClose={close}
        >
          {parentFolders.map(({ name, path, isDashboardType }, depth) => (
            <ListRow
              key={`${name} ${path}`}
              text={name}
              disabled={isDashboardType}
              style={{ paddingInlineStart: depth * INDENT_PX + FIRST_INDENT_PX }}
              onPress={() => {
                close();
                catalogue.goToFolder(path);
              }}
            />
          ))}
        </FloatingLayer>
      )}
    </>
  );
});

function Title({ title, detail }: Pick<Props, "title" | "detail">) {
  const itemId = "topBarTitle";
  if (!detail) {
    return (
      <span className="header-title header-title-long" data-item-id={itemId}>
        {title}
      </span>
    );
  }
  return (
    <span className="header-title path-title-detailed">
      <span className="header-title-long" data-item-id={itemId}>
        {title}
      </span>
      <small className="header-title-detail" data-item-id="dashboardFiltersPath">
        {detail}
      </small>
    </span>
  );
}
