/*
 * Sets the lint rules for the app, the server and the folders that both use. General rules come
 * first, then exceptions for certain files, then limits on imports, built by `noImports` from the
 * path patterns of `room`. For a file that several entries match, the later entry wins, so an
 * exception has to stand below the rule it loosens.
 */
import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import typescript from 'typescript-eslint'

/** Forbids imports by pattern. With `types`, type imports are still allowed. */
const noImports = (...patterns) => ({
  '@typescript-eslint/no-restricted-imports': [
    'error',
    {
      patterns: patterns.map(({ from, why, types = false }) => ({
        regex: from,
        message: why,
        allowTypeImports: types,
      })),
    },
  ],
})
/**
 * Builds a pattern for imports from a top folder, by alias or by relative path. For `server` it
 * matches `@/server/data` and `../../server/data` but not `../serverless`, because a slash or the
 * end must follow the name. A name may itself be a pattern: `app/(?!public/).*` matches
 * `../app/main` and lets `../app/public/icon` through.
 */
const room = (names) => `^(@|\\.\\.?(/\\.\\.)*)/(${names})(/|$)`

/**
 * Matches `{ ...{ a: 1 } }` but not `{ ...(ready ? { a: 1 } : {}) }`, where a condition stands in
 * between. The entry for `server/tables` lists it again, because options of the same rule replace
 * earlier ones and aren't merged.
 */
const noSpreadLiterals = {
  selector: 'ObjectExpression > SpreadElement > ObjectExpression',
  message: "Write these fields out: the type checker doesn't notice misspelt fields in `...{ }`.",
}

/**
 * The first entry has only `ignores`, which makes it hold for the whole run. The import limits
 * cover separate folders; if two of them matched one file, only the later would apply. `prettier`
 * comes last to switch off rules about formatting that the entries above may have turned on.
 */
export default typescript.config(
  { ignores: ['dist', 'data', 'phone', 'phone-check', '.types', 'server/migrations'] },
  typescript.configs.recommended,
  vue.configs['flat/essential'],
  {
    languageOptions: { parserOptions: { parser: typescript.parser } },
    rules: {
      // `import { type X }` would still run the imported file, but `import type { X }` doesn't.
      '@typescript-eslint/no-import-type-side-effects': 'error',
      '@typescript-eslint/no-explicit-any': 'off',
      '@typescript-eslint/no-non-null-assertion': 'off',
      '@typescript-eslint/no-empty-object-type': 'off',
      '@typescript-eslint/no-unused-expressions': 'off',
      '@typescript-eslint/no-unused-vars': [
        'error',
        { argsIgnorePattern: '^_', varsIgnorePattern: '^_', ignoreRestSiblings: true },
      ],
      eqeqeq: 'error',
      'no-duplicate-case': 'error',
      'no-fallthrough': 'error',
      'no-self-assign': 'error',
      'no-self-compare': 'error',
      'no-template-curly-in-string': 'error',
      'no-unsafe-finally': 'error',
      'no-unsafe-optional-chaining': 'error',
      'vue/multi-word-component-names': 'off',
      'vue/no-v-html': 'error',
    },
  },
  {
    ignores: ['server/demo/**', '**/*.test.ts'],
    rules: {
      'no-restricted-syntax': ['error', noSpreadLiterals],
      'vue/no-restricted-syntax': ['error', noSpreadLiterals],
    },
  },
  {
    files: ['**/*.cjs'],
    rules: { '@typescript-eslint/no-require-imports': 'off' },
  },
  {
    files: ['app/components/RichText.vue'],
    rules: { 'vue/no-v-html': 'off' },
  },

  // Imports run one way: app → rules, products ← server.
  {
    files: ['app/**'],
    rules: noImports({ from: room('server'), why: 'The app knows only types of the server.', types: true }),
  },
  {
    files: ['rules/**', 'products/**'],
    rules: noImports({ from: room('app|server'), why: 'Both sides use this; it knows neither.' }),
  },
  {
    files: ['server/**'],
    ignores: ['server/data.ts', 'server/database/**', 'server/testing/**'],
    rules: noImports(
      { from: room('app/(?!public/).*'), why: 'The server does without the app.' },
      {
        from: '(^|/)database$|^pg$|^@electric-sql/|^drizzle-orm/(pglite|node-postgres)',
        why: 'Use the `db` that the endpoint is given: a query beside an open transaction freezes the database.',
        types: true,
      },
    ),
  },
  {
    files: ['**/*.ts'],
    ignores: ['app/**'],
    languageOptions: { parserOptions: { projectService: true } },
    rules: {
      // A statement that nobody awaits is never sent to the database.
      '@typescript-eslint/no-floating-promises': ['error', { checkThenables: true }],
      '@typescript-eslint/no-misused-promises': ['error', { checksVoidReturn: false }],
      '@typescript-eslint/await-thenable': 'error',
    },
  },
  {
    files: ['server/tables/**'],
    rules: {
      'no-restricted-syntax': [
        'error',
        noSpreadLiterals,
        {
          selector: 'CallExpression[callee.property.name="desc"]',
          message:
            'Leave it out: a plain index is read backwards, while this one has its nulls at the wrong end to sort by.',
        },
      ],
    },
  },
  prettier,
)
