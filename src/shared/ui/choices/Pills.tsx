import { useTexts } from "../TextsContext.tsx";
import "./pills.css";

type Props = {
  /** Without any, the filter lets all through. */
  names: readonly string[];
  isExcluded?: boolean;
  /** How many there are, where the server names only the first of them. */
  count?: number | undefined;
};

/** No more names than this are shown. */
const MOST = 25;
/**
 * A list with more names than this ends with "more...", which leads to all of them. So does one that lacks
 * some.
 */
const MANY = 20;

/** Whom a filter lets through. */
export function Pills({ names, isExcluded, count = names.length }: Props) {
  const texts = useTexts();
  return (
    <span className="pills">
      {isExcluded && <span className="pills-excluded">{texts.EXCLUDED}</span>}
      {names.length === 0 && <span className="pill pill-all">{texts.ALL_MEMBERS_NAME}</span>}
      <Names names={names.slice(0, MOST)} />
      {count > Math.min(MANY, names.length) && <span className="pill">{texts.MORE_MEMBERS}</span>}
    </span>
  );
}

/** The same where nothing leads to more of them: each has its pill. */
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
