/** Returns an HTML page, such as a help topic or a sign-in form. */
export function makePageResponse(title: string, body: string, status = 200): Response {
  const page = `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(title)}</title>
<style>${STYLE}</style>
</head>
<body><main>${body}</main></body>
</html>`;
  return new Response(page, { status, headers: { "content-type": "text/html; charset=utf-8" } });
}

/** Returns a form for a name and a password, which both start as `initialText`, and for further fields. */
export function makeSignInForm(errorMessage: string, initialText = "", furtherFields = ""): string {
  return `<form method="post">
${errorMessage && `<p class="refused" role="alert">${escapeHtml(errorMessage)}</p>`}
<label>User name <input name="person" value="${initialText}" autocomplete="username" autocapitalize="none" required></label>
<label>Password <input name="secret" type="password" value="${initialText}" autocomplete="current-password" required></label>
${furtherFields}
<button>Sign in</button>
</form>`;
}

export function escapeHtml(text: string): string {
  return text
    .replaceAll("&", "&amp;")
    .replaceAll("<", "&lt;")
    .replaceAll(">", "&gt;")
    .replaceAll('"', "&quot;");
}

/** These pages have the same font as the client. */
export const FONT_PATH = "/server/open-sans.woff2";

const STYLE = `
@font-face { font-family: "Open Sans"; src: url("${FONT_PATH}"); font-weight: 300 800; font-display: swap; }
:root { color-scheme: light; --ink: #16232c; --quiet: #4c5c67; --line: #dce2e4; --accent: #0b6170; }
* { box-sizing: border-box; }
body { margin: 0; background: #fff; color: var(--ink); font: 1rem/1.55 "Open Sans", system-ui, sans-serif; }
main { max-width: 42rem; margin: 0 auto; padding: 24px 20px 48px; overflow-wrap: break-word; }
h1 { margin: 0 0 8px; font-size: 1.6rem; line-height: 1.25; }
h2 { margin: 32px 0 4px; font-size: 1.1rem; }
p, ul, ol { margin: 8px 0; }
ul, ol { padding-left: 24px; }
li { margin: 6px 0; }
a { color: var(--accent); }
.lead { color: var(--quiet); font-size: 1.05rem; }
.topics { padding: 0; margin: 24px 0; list-style: none; border-top: 1px solid var(--line); }
.topics li { margin: 0; border-bottom: 1px solid var(--line); }
.topics a { display: block; padding: 14px 4px; text-decoration: none; }
.topics strong { display: block; }
.topics span { color: var(--quiet); }
nav { margin-top: 40px; padding-top: 16px; border-top: 1px solid var(--line); }
nav a { display: inline-block; padding: 10px 0; }
form { max-width: 22rem; }
label { display: block; margin: 16px 0; font-weight: 600; }
input, select { display: block; width: 100%; margin-top: 4px; padding: 11px 12px; border: 1px solid #84929b; border-radius: 6px; font: inherit; }
button { width: 100%; min-height: 44px; margin-top: 8px; border: 0; border-radius: 6px; background: var(--accent); color: #fff; font: inherit; font-weight: 600; }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }
.refused { color: #b0302b; font-weight: 600; }
`;
