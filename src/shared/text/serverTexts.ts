import type { languageOptions } from "./texts.ts";

type OnePerLanguage<List extends readonly unknown[]> = { readonly [Place in keyof List]: string };

/**
 * Texts that the client must recognise in answers, such as the name of a total. Servers may write them in
 * another language than that of the client. Each list has the order of `languageOptions`.
 */
const serverTexts = {
  MORE_MEMBERS: ["more...", "mehr ...", "más…", "mais...", "詳細...", "更多...", "plus..."],
  NA_MEMBER_NAME: ["N/A", "Nicht zutreffend", "N/A", "N/D", "該当なし", "无", "S/O"],
  NO_DATA_AVAILABLE: [
    "No Data Available",
    "Keine Daten verfügbar",
    "No hay datos disponibles",
    "Não há dados disponíveis",
    "データなし",
    "没有可用的数据",
    "Aucune donnée disponible",
  ],
  IDS_MOD_EQUIV_NONE: ["None", "Keine(s)", "Ninguno", "Nenhum", "なし", "无", "Aucun"],
  IDS_ERR_PASSWORD_NOT_FOUND: [
    "Password not found. Please re-enter your password.",
    "Passwort nicht gefunden. Bitte geben Sie Ihr Passwort erneut ein.",
    "Contraseña no encontrada. Vuelva a introducir la contraseña.",
    "Senha não encontrada. Digite a senha novamente.",
    "パスワードが見つかりません。パスワードを再入力してください。",
    "未找到密码。请重新输入密码。",
    "Mot de passe introuvable. Veuillez saisir à nouveau votre mot de passe.",
  ],
  TOTAL: ["Total", "Gesamt", "Total", "Total", "合計", "总计", "Total"],
  EXCLUDED: ["Excluded", "Ausgeschlossen", "Excluido", "Excluído", "除外", "已排除", "Exclu"],
  USER_NOT_FOUND: [
    "User not found.",
    "Benutzer nicht gefunden.",
    "Usuario no encontrado.",
    "Usuário não encontrado.",
    "ユーザーが見つかりません。",
    "未找到用户。",
    "Utilisateur introuvable.",
  ],
  AVERAGE_ABREV: ["Avg", "Durchschn.", "Prom.", "Méd.", "平均", "平均", "Moy."],
  WIDGET_TYPE_DATA: ["Data", "Daten", "Datos", "Dados", "データ", "数据", "Données"],
} satisfies Readonly<Record<string, OnePerLanguage<typeof languageOptions>>>;

export type ServerTextKey = keyof typeof serverTexts;

/** Whether a value from the server is this text in any language. */
export function isTranslationOf(key: ServerTextKey, value: unknown): boolean {
  return serverTexts[key].some((text) => text === value);
}

/**
 * Whether a text from the server starts with this one as a whole word, in any language. "Exclusive" doesn't
 * start with the French "Exclu".
 */
export function startsWithTranslationOf(key: ServerTextKey, text: string): boolean {
  return serverTexts[key].some(
    (part) => text.startsWith(part) && !/^\p{Script=Latin}/u.test(text.slice(part.length)),
  );
}
