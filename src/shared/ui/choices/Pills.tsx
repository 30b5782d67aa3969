import { useTexts } from "../TextsContext.tsx";
import "./pills.css";

type Props = {
  /** If the list is empty, the filter accepts all members. */
  names: readonly string[];
  isExcluded?: boolean;
  /** The number of all members, if the server has sent only some of their names. */
  count?: number | undefined;
};

const MAX_NAMES = 25;
/** Longer or incomplete lists end with "more...", because the user can open the complete list. */
const MORE_THRESHOLD = 20;

/** Shows the members that a filter accepts. */
export function Pills({ names, isExcluded, count = names.length }: Props) {
  const texts = useTexts();
  return (
    <span className="pills">
      {isExcluded && <span className="pills-excluded">{texts.EXCLUDED}</span>}
      {names.length === 0 && <span className="pill pill-all">{texts.ALL_MEMBERS_NAME}</span>}
      <Names names={names.slice(0, MAX_NAMES)} />
      {count > Math.min(MORE_THRESHOLD, names.length) && (
        <span className="pill">{texts.MORE_MEMBERS}</span>
      )}
    </span>
  );
}

/** Shows all names, for views in which the user can't open the complete list. */
export function AllPills({ names }: Pick<Props, "names">) {
  return (
    <span className="pills">
      <Names names={names} />
    </span>
  );
}

function Names({ names }: Pick<Props, "names">) {
  return names.map((name, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: two members can have the same name.
    <span key={`${index}-${name}`} className="pill">
      {name}
    </span>
  ));
}
