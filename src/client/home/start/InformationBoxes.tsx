import { observer } from "mobx-react-lite";
import { classNames } from "../../../shared/ui/classNames.ts";
import { Icon } from "../../../shared/ui/Icon.tsx";
import { Markup } from "../../../shared/ui/Markup.tsx";
import type { App } from "../../app/App.ts";
import { iconOf } from "../../knowledge/iconOf.ts";
import type { Resource } from "../../knowledge/items.ts";
import "./information-boxes.css";

/** The company's news, and links to more information. */
export const InformationBoxes = observer(function InformationBoxes({ app }: { app: App }) {
  const { texts } = app;
  const { information } = app.home;
  const { description, resources, openResource } = information;
  const refresh = () => void information.load(texts.LOADING);
  return (
    <div className="information">
      <section className="information-box" data-item-id="kManMessageBox">
        <button type="button" data-item-id="messageBtn" onClick={refresh}>
          <h2>{texts.MESSAGES}</h2>
        </button>
        <div className="information-text" data-item-id="messageTextfield">
          <Markup text={description} richTextBaseUrl={app.connection.baseUrl} />
        </div>
      </section>
      <section className="information-box" data-item-id="kManResourcesBox">
        <button type="button" data-item-id="resourcesBtn" onClick={refresh}>
          <h2>{texts.RESOURCES}</h2>
        </button>
        <ul data-item-id="resourcesList">
          {resources.map((resource, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: resources have no id.
            <li key={index}>
              <ResourceRow resource={resource} onOpen={openResource} />
            </li>
          ))}
        </ul>
      </section>
    </div>
  );
});

type RowProps = { resource: Resource; onOpen: (resource: Resource) => void };

/** A resource is a link. If its address is missing or unsafe, only the text is shown. */
function ResourceRow({ resource, onOpen }: RowProps) {
  const { address, description, fileType, title } = resource;
  const look = {
    className: classNames("resource", "resourceImage", fileType),
    title: description,
    children: (
      <>
        <Icon src={iconOf(fileType)} />
        <span>{title}</span>
      </>
    ),
  };
  if (!address) return <div {...look} />;
  return <button type="button" {...look} onClick={() => onOpen(resource)} />;
}
