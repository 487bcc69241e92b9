/** What the agent reads where a platform has no readable `platform.yml`. */
export const DEFAULT_PLATFORM_CONVENTIONS = `name: React
description: React 18+ components with TypeScript
language: typescript
framework: react
version: "18.x"

paths:
  componentsDir: src/components

output:
  filePattern: "{ComponentName}.tsx"
  storyPattern: "{ComponentName}.stories.tsx"
  stylePattern: "{ComponentName}.css"
  testPattern: "{ComponentName}.test.tsx"
  indexExport: true

styling:
  approach: css-variables
  tokensFormat: css-custom-properties
  # As a component would import it. Storybook loads it for every story.
  tokensImport: ../../tokens/variables.css

componentPattern:
  exportStyle: named
  propsInterface: "{ComponentName}Props"
  forwardRef: true
  displayName: true

storybook:
  baseUrl: http://localhost:6006
`;
