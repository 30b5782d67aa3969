import { observer } from "mobx-react-lite";
import logo from "../src/shared/ui/orvane.svg";
import { DashboardPicker } from "./dashboard/DashboardPicker.tsx";
import { SpriteIcon } from "./SpriteIcon.tsx";
import type { Viewer } from "./Viewer.ts";

type Props = { viewer: Viewer; isWaiting: boolean };

export const TopBar = observer(function TopBar({ viewer, isWaiting }: Props) {
  const { session, isEditing, setEditing } = viewer;
  const userName = session.get("userName");
  return (
    <header className="viewer-bar" inert={isWaiting}>
      <img className="viewer-logo" src={logo} alt="Orvane" />
      <DashboardPicker viewer={viewer} />
      <span className="viewer-spacer" />
      <fieldset className="viewer-modes" aria-label="Mode">
        <button type="button" aria-pressed={!isEditing} onClick={() => setEditing(false)}>
          View
        </button>
        <button type="button" aria-pressed={isEditing} onClick={() => setEditing(true)}>
          Edit
        </button>
      </fieldset>
      {typeof userName === "string" && (
        <a className="viewer-user" href="./Logout" title={`Sign ${userName} out`}>
          <SpriteIcon name="logout_icon" />
          <span>{userName}</span>
        </a>
      )}
    </header>
  );
});
