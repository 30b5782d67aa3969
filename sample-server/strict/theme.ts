/** With these classes, a server's style sheet sets the colours of clients. */
export const MIDNIGHT_STYLES = `.primary-background-color { background-color: #12294d; }
.primary-section { background-color: #0d1f3c; color: #e8eefb; }
.primary-header { background-color: #1b3a6b; color: #ffffff; }
.primary-font-color { color: #e8eefb; }
.primary-alternate-font-color { color: #ffffff; }
.primary-border-color { border-color: #4f6ea3; }
.secondary-background-color { background-color: #f2b84b; }
.secondary-font-color { color: #1d1600; }
`;
