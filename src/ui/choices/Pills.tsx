import { classNames } from "../classNames.ts";
import { useTexts } from "../TextsContext.tsx";
import "./pills.css";

type Props = {
  /** Without any, the filter lets all through. */
  names: readonly string[];
  isExcluded?: boolean;
};

/** Whom a filter lets through. */
export function Pills({ names, isExcluded }: Props) {
  const texts = useTexts();
  const isAll = names.length === 0;
  return (
    <span className="pills">
      {isExcluded && <span className="pills-excluded">{texts.EXCLUDED}</span>}
      {(isAll ? [texts.ALL_MEMBERS_NAME] : names).map((name, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two members can have the same name.
        <span key={`${index}-${name}`} className={classNames("pill", isAll && "pill-all")}>
          {name}
        </span>
      ))}
    </span>
  );
}
