/*
 * Chinese descriptions of the built-in skills, worded by what a skill does for the user.
 */
import type * as en from '../../en/layout/built-in-skills.ts'

/**
 * The keys are skill names and must stay the same as in English. Those with a hyphen need quotes
 * to be valid keys; pdf and pictures do not.
 */
export const builtInSkills: typeof en.builtInSkills = {
  'code-review': '在合并之前审查代码改动：找出真正的缺陷并加以证实，按轻重而不是按喜好报告。',
  'data-analysis':
    '回答关于 Excel 和 CSV 表格的问题：按组或按月汇总、比对名单、查找重复和缺漏，并把结果画成图表。',
  'mail-files': '阅读保存下来的邮件（.eml、.msg、.mbox）：找到需要的邮件、概括往来、保存附件、起草回复。',
  'make-a-skill': '把一种做事方法做成专门的技能，让助手下次同样做好。',
  'organize-files':
    '整理文件夹：按内容分类和重命名文件、查找重复文件；动手之前先给出计划，之后也能恢复原样。',
  pdf: '阅读 PDF 文件和扫描件，用文本生成 PDF，合并、拆分、排序和旋转页面，填写 PDF 表单。',
  pictures: '批量缩小、裁剪、旋转和转换图片；浏览整个文件夹的照片；查看照片的拍摄时间和地点。',
  presentations:
    '制作、阅读和修改 PowerPoint 演示文稿（.pptx）：根据提纲生成带表格、图片和备注的幻灯片，也可沿用公司自己的设计。',
  spreadsheets:
    '阅读、制作和修改 Excel 文件（.xlsx）和 CSV：带有真正的公式、合计、格式和图表的表格，不损坏已有内容。',
  'translate-documents': '翻译 Word、PowerPoint 和 Excel 文件，版式、图片、表格和公式保持不变。',
  'word-documents': '阅读、撰写、填写和审阅 Word 文档（.docx）：报告和信函、模板、带批注和修订的合同。',
  'write-tests': '按照项目的习惯编写能发现真正缺陷的测试，并在代码中放入错误来检验它们。',
}
