import { classNames } from "../classNames.ts";
import { useTexts } from "../TextsContext.tsx";
import "./pills.css";

type Props = {
  /** Without any, the filter lets all through. */
  names: readonly string[];
  isExcluded?: boolean;
  /** How many there are, where the server names only the first of them. */
  count?: number;
};

/** No more names than this are shown. */
const MOST = 25;
/** A list with more names than this ends with "more...", which leads to all of them. */
const MANY = 20;

/** Whom a filter lets through. */
export function Pills({ names, isExcluded, count = names.length }: Props) {
  const texts = useTexts();
  const isAll = names.length === 0;
  const shown = isAll ? [texts.ALL_MEMBERS_NAME] : names.slice(0, MOST);
  return (
    <span className="pills">
      {isExcluded && <span className="pills-excluded">{texts.EXCLUDED}</span>}
      {shown.map((name, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two members can have the same name.
        <span key={`${index}-${name}`} className={classNames("pill", isAll && "pill-all")}>
          {name}
        </span>
      ))}
      {count > MANY && <span className="pill">{texts.MORE_MEMBERS}</span>}
    </span>
  );
}
