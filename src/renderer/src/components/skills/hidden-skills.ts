/** Skills of the application that the page shows to developers only. */
export const HIDDEN_SKILLS = new Set([
  ...['web-scraper', 'csv-pipeline', 'email-drafter', 'browser-session-crawler', 'agent-browser'],
  ...['email-generator', 'excel-processor', 'image-ocr', 'md-to-office', 'mermaid-diagram'],
  ...['docx-creator', 'pdf-academic', 'pdf-data-extract', 'pdf-legal', 'pdf-summary', 'post-to-x'],
  ...['brand-guidelines', 'skill-writer', 'wechat-ui-sender', 'xiaohongshu-creator'],
])
